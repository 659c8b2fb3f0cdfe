/*
 * Creates the demo's applications and notices for one school. Both lists are built from short
 * drafts whose position sets their age, so they come out newest first, as the tables require. The
 * accounts named in the drafts must exist in the school before this runs.
 */
import { DAY, hoursAgo, named, nextId, SAMPLES, SCHOOL_ID } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { STATUS, UNDECIDED } from './tables.ts'
import type { Application, EnrollNotice, EnrollTables } from './tables.ts'

/**
 * The optional last element overrides the defaults set in seedApplications. The ID numbers all
 * differ, in keeping with the rule that refuseDuplicate enforces for visible applications.
 */
const DRAFTS: [enteredBy: string, name: string, idcard: string, Partial<Application>?][] = [
  ['teacher', '许知夏', '34050320140312002X'],
  ['leader', '韩亦辰', '340503201408250018', { type: 2 }],
  ['teacher', '邵一鸣', '340503201306070032', { status: STATUS.passed, kind: 3, grade_id: 9 }],
  ['teacher', '姜晚晴', '340503201411190044', { status: STATUS.failed, type: 2, kind: 4 }],
  ['admin', '贺景行', '340503201402030057'],
  ['teacher', '孟书瑶', '340503201309210061', { status: STATUS.paid, kind: 2, grade_id: 9 }],
  ['teacher', '戴云帆', '34050320140716007X', { is_show: 0 }],
  ['office', '秦书宁', '340503201405120081'],
  ['gate', '田子墨', '340503201408090094', { type: 2 }],
]

function seedApplications(school: School): Application[] {
  return DRAFTS.map(([enteredBy, name, idcard, rest], at) => {
    // The first draft is 3 hours old and each later one a day older: the third, at = 2, is 51
    // hours old.
    const create_time = hoursAgo(school.clock.now(), 3 + at * 24)
    // The order of the spreads matters: rest comes last so that its status or is_show wins over
    // UNDECIDED. A draft with a non-zero status also gets an auditor and an audit time one day
    // after entry, so the third was decided 27 hours ago. A decided draft can't go first in the
    // list, as its audit time would lie in the future.
    return {
      id: nextId(school),
      school_id: SCHOOL_ID,
      mem_id: named(school, enteredBy).mem_id,
      type: 1,
      kind: 1,
      name,
      idcard,
      grade_id: 8,
      mobile: String(13905550126 + at * 317),
      province: '安徽省',
      city: '马鞍山市',
      district: '花山区',
      address: `湖东路${18 + at * 7}号`,
      create_time,
      ...UNDECIDED,
      ...(rest?.status && { audit_id: named(school, 'admin').mem_id, audit_time: create_time + DAY }),
      ...rest,
    }
  })
}

function seedNotices(school: School): EnrollNotice[] {
  const drafts = [
    {
      title: '新生面试安排',
      content:
        '<p>面试于每周六上午 8:30 在教学楼一层进行，请家长陪同孩子提前十五分钟到校。</p><p>请携带户口簿和上学期的成绩单。</p>',
      attach: [
        { url: SAMPLES.picture, name: '校园开放日.jpg' },
        { url: SAMPLES.pdf, name: '英语面试样题.pdf' },
      ],
    },
    {
      title: '招生简章',
      content:
        '<p>本校招收七年级新生及各年级插班生，可选择住校或走读。报名由本校教师登记，面试结果将电话通知。</p>',
      attach: [],
    },
  ]
  // Puts the two notices 2 and 11 days back.
  return drafts.map((draft, at) => ({
    id: nextId(school),
    school_id: SCHOOL_ID,
    create_time: school.clock.now() - (2 + at * 9) * DAY,
    ...draft,
  }))
}

export const seedEnrolment = (school: School): EnrollTables => ({
  applications: seedApplications(school),
  notices: seedNotices(school),
})
