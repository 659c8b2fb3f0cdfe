/*
 * Creates sample articles, weekly work logs and class notices, one function for each table. They
 * take their times from the school's clock and look up the authors by account, so the members must
 * exist before these functions run. Short tuples or arguments hold the varying parts, and a final
 * mapping or helper fills in the remaining columns. Entries are listed from newest to oldest, as
 * the tables expect.
 */
import {
  calendar,
  DAY,
  HOUR,
  named,
  nextId,
  SAMPLES,
  SCHOOL_ID,
  startOfDay,
  timeAt,
} from '../../core/index.ts'
import type { School } from '../../core/index.ts'
import { blankWeek } from '../jobs.ts'
import type { Article, ClassNotice, Job } from '../tables.ts'
import { paragraphs, picture } from './html.ts'

/**
 * On 20 January, the article from 40 days ago would fall into December, so it moves to the start
 * of the year. Several articles can then share one time, but none gets ahead of a newer one.
 */
export function seedChecklist(school: School): Article[] {
  const now = school.clock.now()
  const { year } = calendar(now)
  // At the beginning of January, these records must still be from this year.
  const daysAgo = (days: number) => Math.max(now - days * DAY, timeAt(year, 1))
  // The last two articles have fixed dates in the previous year, 20 November and 1 March at 9:00,
  // so there are records from two years whatever the current date is.
  const articles: [title: string, time: number, content: string][] = [
    [
      '消防器材月检',
      daysAgo(2),
      paragraphs('总务处逐层核对灭火器的压力和有效期。', '过期器材当天登记，三天内更换。') +
        picture('campus'),
    ],
    [
      '图书馆开放时间调整',
      daysAgo(9),
      paragraphs('午间开放延长至13:30，各班按轮值表安排图书管理员。') + picture('library'),
    ],
    ['教职工体检安排', daysAgo(16), paragraphs('体检分两批进行，请与教务处提前调好课。')],
    [
      '开学安全大检查',
      daysAgo(40),
      paragraphs('检查校舍、食堂、实验室和体育器材，问题清单报校长室。') + picture('track'),
    ],
    [
      '校园艺术节工作清单',
      timeAt(year - 1, 11, 20, 9),
      paragraphs('节目审查、舞台搭建和观众疏散分别由专人负责。') + picture('choir'),
    ],
    [
      '植树节活动分工',
      timeAt(year - 1, 3, 1, 9),
      paragraphs('各年级认领责任区，树苗由总务处统一发放。') + picture('planting'),
    ],
  ]
  // Articles store the author's name, whereas class notices store a member code.
  const author = named(school, 'admin').name
  return articles.map(([title, time, content]) => ({
    id: nextId(school),
    school_id: SCHOOL_ID,
    author,
    title,
    content,
    create_time: time,
    task_time: time,
  }))
}

export function seedJobs(school: School): Job[] {
  // `blankWeek` finds the week from a time within it, so going back 7 days per week lands in the
  // right one. The texts in `days` start on Monday: a list of two fills `week` 1 and 2 and leaves
  // the other days without an entry.
  const job = (account: string, weeksAgo: number, summary: string, plan: string, days: string[]): Job => ({
    ...blankWeek(school, named(school, account), school.clock.now() - weeksAgo * 7 * DAY),
    summary: paragraphs(summary),
    content: paragraphs(plan),
    sub: days.map((text, index) => ({ id: nextId(school), week: index + 1, content: paragraphs(text) })),
  })
  // The teacher has two weeks, the current one first. Last week's plan, to finish unit two, is
  // what this week's summary reports as done.
  return [
    job('teacher', 0, '完成第二单元教学，默写过关率九成。', '讲完第三单元，组织一次作文互评。', [
      '集体备课，确定单元检测范围。',
      '批改周记，约谈两名学生。',
      '公开课磨课，调整板书。',
      '单元检测，当天完成阅卷。',
      '讲评试卷，布置周末阅读。',
    ]),
    job('leader', 0, '听课六节，课堂提问的覆盖面还不够。', '检查各年级复习计划。', ['参加行政例会。']),
    job('office', 0, '转学手续办结三份，学籍照片补齐。', '核对各班在籍人数。', [
      '整理学生名册。',
      '发放借阅证。',
    ]),
    job('admin', 0, '巡查食堂和宿舍，听课两节。', '召开行政例会，确定下阶段安排。', [
      '主持行政例会。',
      '接待家长代表。',
    ]),
    job('gate', 0, '登记来访46人次，更换门卫室灭火器。', '检查校门监控和道闸。', ['测试访客机。']),
    job('teacher', 1, '家长会顺利召开。', '完成第二单元教学。', ['整理家长会的意见。']),
    job('bureau', 0, '汇总各校的期末安排，走访两所学校。', '召开教学工作视频会议。', [
      '到青禾实验学校了解食堂和消防情况。',
      '审核职称评审材料。',
    ]),
    job('bureau2', 0, '完成辖区学校的安全检查。', '整理检查结果，报市教体局。', ['检查三所学校的消防器材。']),
  ]
}

export function seedClassNotices(school: School): ClassNotice[] {
  const now = school.clock.now()
  // The teacher must have at least two classes, because the dictation notice is addressed to both.
  const [first, second] = named(school, 'teacher').classes.map(({ class_id }) => class_id)
  const worksheet = `<p><a href="${SAMPLES.pdf}">练习单.pdf</a></p>`
  // The type decides which target is filled: `classids` for 0 and 3, `gradeids` for 1, and neither
  // for 2, the whole school.
  const notices: [author: string, type: number, title: string, content: string, Partial<ClassNotice>][] = [
    [
      'teacher',
      0,
      '周五班会：我的阅读计划',
      paragraphs('请每位同学带一本最近读过的书，准备两分钟的推荐。') + picture('reading'),
      { classids: `${first}` },
    ],
    [
      'colleague',
      3,
      '英语第三单元听写',
      paragraphs('明天第一节课听写，请完成练习单。') + worksheet,
      { classids: `${first},${second}` },
    ],
    [
      'teacher',
      1,
      '七年级研学报名',
      paragraphs('行程确定后发布，请先不要转发。'),
      { gradeids: '8', status: 0 },
    ],
    [
      'office',
      1,
      '七年级体质测试',
      paragraphs('测试在下午第三节进行，请穿运动服和运动鞋。'),
      { gradeids: '8', level: 1 },
    ],
    [
      'admin',
      2,
      '道路施工期间到校时间推迟',
      paragraphs('施工期间到校时间推迟20分钟，请从南门进校。'),
      { level: 2 },
    ],
  ]
  // Notices are published unless they say otherwise; the trip registration sets `status` to 0. The
  // position in the list shifts only the start and creation, so the fifth notice began four days
  // ago, while the last day is the same for all.
  return notices.map(([author, type, title, content, more], index) => ({
    id: nextId(school),
    school_id: SCHOOL_ID,
    memcode: named(school, author).uniquecode,
    type,
    level: 0,
    title,
    gradeids: '',
    classids: '',
    content,
    starttime: startOfDay(now) - index * DAY,
    endtime: startOfDay(now) + 5 * DAY,
    status: 1,
    create_time: now - index * DAY - HOUR,
    ...more,
  }))
}
