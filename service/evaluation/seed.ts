import {
  BUREAU_ID,
  DAY,
  DISTRICT_ID,
  entryId,
  HOUR,
  named,
  nextId,
  SAMPLES,
  staffOf,
  termAt,
} from '../core/index.ts'
import type { School } from '../core/index.ts'
import { paragraphs, picture } from '../office/seed/html.ts'
import type { Evaluation, EvaluationTables, Evidence, Writing } from './tables.ts'
import { blankEvidence, fromLesson, fromTask } from './take-over.ts'

const DISTRICT_SCHOOL_ID = 102
const SUPERVISION = entryId('教育评价', '督导评价')
const TEACHING = entryId('教育评价', '教学评价')

/** A project's name, and its sub-projects where it has some. */
type Plan = [name: string, subs?: string[]]

const CITY_SUPERVISION: Plan[] = [
  ...['党建工作', '法治建设', '德育工作', '安全管理', '后勤管理', '干部队伍', '家校共育'].map(
    (name): Plan => [name],
  ),
  ['体育健康', ['体质监测', '阳光体育']],
  ['校园文化'],
]
const CITY_TEACHING: Plan[] = [
  ['教学管理', ['备课与教研', '课堂教学', '作业管理']],
  ['教学质量'],
  ['实验管理'],
  ['艺术课程', ['音乐', '美术']],
  ['心理健康'],
]
const DISTRICT_SUPERVISION: Plan[] = [['安全管理'], ['德育工作'], ['政策落实']]
const DISTRICT_TEACHING: Plan[] = [['教学管理', ['课堂教学', '作业管理']], ['图书管理'], ['学生社团']]

/** The items with their scores, by the name of what holds them. */
const ITEMS: Record<string, Record<string, number> | undefined> = {
  备课与教研: { 备课: 40, 教研活动: 30, 听课评课: 30 },
  课堂教学: { 课堂教学: 60, 公开课: 40 },
  作业管理: { 作业: 60, 学情分析: 40 },
}

function seedProjects(): Evaluation[] {
  const all: Evaluation[] = []
  const add = (school_id: number, type: number, name: string, more: Partial<Evaluation> = {}) => {
    // A glyph that the bureau picked itself; most leave that to the app.
    const icon = name === '艺术课程' ? 'bureau icon-art' : ''
    const id = 701 + all.length
    all.push({ id, pid: 0, school_id, name, type, scores: 100, icon, color: '', isItem: false, ...more })
    return id
  }
  const plan = (school_id: number, type: number, projects: Plan[]) => {
    for (const [name, subs = []] of projects) {
      const project = add(school_id, type, name)
      for (const sub of subs) {
        const pid = add(school_id, type, sub, { pid: project })
        for (const [item, scores] of Object.entries(ITEMS[sub] ?? {}))
          add(school_id, type, item, { pid, scores, isItem: true })
      }
    }
  }
  plan(BUREAU_ID, SUPERVISION, CITY_SUPERVISION)
  plan(BUREAU_ID, TEACHING, CITY_TEACHING)
  plan(DISTRICT_ID, SUPERVISION, DISTRICT_SUPERVISION)
  plan(DISTRICT_ID, TEACHING, DISTRICT_TEACHING)
  return all
}

const PLAN = `${SAMPLES.office},工作计划.docx`
const CHINESE = { grade_id: 8, subject_id: 1, version_id: 1 }

type Draft = [project: string, author: string, title: string, content: string, more?: Partial<Evidence>]

const TYPED: Draft[] = [
  [
    '德育工作',
    'teacher',
    '“我为校园添新绿”劳动实践',
    paragraphs('七年级各班认领苗圃，分组完成栽种和养护记录。') + picture('planting'),
  ],
  [
    '德育工作',
    'leader',
    '班主任工作例会纪要',
    paragraphs('交流家访情况，确定下月主题班会的安排。'),
    { attach: PLAN },
  ],
  [
    '德育工作',
    'office',
    '冬季文明礼仪周总结',
    paragraphs('评出文明班级六个，礼仪标兵二十四名。') + picture('winter'),
  ],
  ['安全管理', 'office', '消防疏散演练记录', paragraphs('全校师生在2分40秒内撤至操场，无人受伤。')],
  ['党建工作', 'office', '主题党日活动记录', paragraphs('党员教师到社区开展义务辅导，共三十二人参加。')],
  ['法治建设', 'leader', '法治副校长进课堂', paragraphs('围绕防范校园欺凌，为七、八年级各讲一课。')],
  ['后勤管理', 'office', '食堂月度检查记录', paragraphs('留样、消毒和进货台账齐全，更换了两台灭蝇灯。')],
  ['干部队伍', 'office', '中层干部述职安排', paragraphs('各处室负责人依次述职，教职工代表现场评议。')],
  ['家校共育', 'leader', '家长委员会会议纪要', paragraphs('商定了课后服务的时段和校门口的护学轮值。')],
  ['校园文化', 'leader', '班级文化墙评比结果', paragraphs('各班自定主题布置，评出一等奖四个。')],
  ['体育健康', 'leader', '学生体质健康测试情况', paragraphs('合格率97.2%，优良率比上学年提高4个百分点。')],
  [
    '备课',
    'teacher',
    '写景散文单元教学设计',
    paragraphs('目标：把握重音和停连，品味比喻与拟人。', '过程：范读、圈画、仿写、互评。'),
    { ...CHINESE, attach: PLAN },
  ],
  [
    '备课',
    'colleague',
    'My School Day 教学设计',
    paragraphs('用作息表引出时间表达，两人一组完成采访。'),
    { grade_id: 8, subject_id: 3, version_id: 2 },
  ],
  [
    '教研活动',
    'teacher',
    '语文组集体备课记录',
    paragraphs('研讨整本书阅读的课时分配，统一了阅读任务单。'),
    CHINESE,
  ],
  [
    '作业管理',
    'teacher',
    '七年级作业公示情况',
    paragraphs('各科作业每日公示，书面作业平均用时70分钟。'),
    CHINESE,
  ],
  ['教学质量', 'teacher', '期中语文质量分析', paragraphs('基础题得分率较高，文言文阅读仍需加强。'), CHINESE],
]

/** From the district's primary school. */
const DISTRICT_TYPED: [project: string, title: string, content: string][] = [
  ['安全管理', '校门口护学岗值守记录', paragraphs('早晚各两名教师值守，家长志愿者按周轮换。')],
  ['德育工作', '红领巾广播站开播', paragraphs('每周三次，稿件由各中队轮流采写。') + picture('campus')],
  ['政策落实', '课后服务开展情况', paragraphs('开设十二个兴趣小组，参加学生占八成。')],
  ['课堂教学', '低年级识字教学观摩', paragraphs('两位教师执教，课后分组评议。')],
  ['图书管理', '班级图书角更新', paragraphs('每班新增绘本三十册，由图书管理员登记借阅。')],
  ['学生社团', '剪纸社作品展', paragraphs('展出作品四十六幅，评出“小巧手”十名。')],
]

const RULES: [project: string, title: string, content: string][] = [
  [
    '德育工作',
    '德育工作督导评估细则',
    paragraphs('一、每学期有计划、有总结（20分）。', '二、主题活动每月不少于一次，附照片和记录（80分）。'),
  ],
  ['备课', '教案检查要求', paragraphs('提前一周备课，目标、过程、作业和反思齐全。')],
  ['备课与教研', '教学常规检查办法', paragraphs('每学期检查两次，线上查阅与到校抽查相结合。')],
]

function takenOver(school: School): [project: string, author: string, fields: Partial<Evidence>][] {
  const { plans, resources } = school.office
  const lesson = (index: number) =>
    fromLesson(
      plans[index],
      resources.filter(({ plan_id }) => plan_id === plans[index].id),
    )
  const handedIn = school.homework.tasks.filter(({ id }) =>
    school.homework.submissions.some(({ homeworkid }) => homeworkid === id),
  )
  return [
    ['课堂教学', 'teacher', lesson(0)],
    ['课堂教学', 'colleague', lesson(1)],
    ['作业', 'teacher', fromTask(school, handedIn[handedIn.length - 1])],
  ]
}

export function seedEvaluation(school: School): EvaluationTables {
  const now = school.clock.now()
  const projects = seedProjects()
  // An item comes after the sub-project of the same name.
  const idOf = (wanted: string, bureau = BUREAU_ID) =>
    projects.findLast(({ school_id, name }) => school_id === bureau && name === wanted)!.id
  const typed = TYPED.map(
    ([project, author, title, content, more]) => [project, author, { title, content, ...more }] as const,
  )
  const [districtTeacher] = staffOf(school, DISTRICT_SCHOOL_ID)
  const filed = [
    ...[...takenOver(school), ...typed].map(
      ([project, author, fields]) => [idOf(project), named(school, author), fields] as const,
    ),
    ...DISTRICT_TYPED.map(
      ([project, title, content]) =>
        [idOf(project, DISTRICT_ID), districtTeacher, { title, content }] as const,
    ),
  ]
  const evidence = filed.map(([project, author, fields], age) => ({
    ...blankEvidence(school, author, project),
    ...termAt(now),
    create_time: now - HOUR - age * 2 * DAY,
    ...fields,
  }))
  const { school_id, mem_id } = named(school, 'bureau')
  const rules = RULES.map(([project, title, content], age): Writing => ({
    ...{ id: nextId(school), school_id, mem_id, evaluate: idOf(project), title, content },
    attach: age ? '' : PLAN,
    create_time: now - (30 + age) * DAY,
  }))
  return { projects, evidence, rules }
}
