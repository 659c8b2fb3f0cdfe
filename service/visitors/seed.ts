/*
 * Builds the demo visits, the gate codes and an empty table of visitor keys. Short drafts name the
 * visitor, the host's account and a day relative to today, and one mapping expands them into full
 * visits. The drafts cover pending, agreed, arrived and refused visits, by members as well as
 * strangers.
 */
import {
  BUREAU_ID,
  DAY,
  guardiansOf,
  HOUR,
  MINUTE,
  named,
  nextId,
  SCHOOL_ID,
  startOfDay,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { REASONS, STATUS } from './visits.ts'
import type { Visit, VisitorTables } from './visits.ts'

/** The codes at the gates. The scanner only accepts codes of 16 characters. */
export const GATE_CODES = { school: 'vis1010000000001', bureau: 'vis0010000000001' }

/**
 * The few fields a visit takes from its visitor, so that strangers can be listed beside real
 * members.
 */
type Person = Pick<Member, 'uniquecode' | 'name' | 'mobile' | 'avatar'>
/**
 * `days` counts from today and may be negative. `hour` may be a fraction: 16.5 is 16:30.
 */
type Draft = [Person, host: string, days: number, hour: number, reason: string, note: string, Partial<Visit>?]

/** A visitor without an account, whose key is no longer valid. */
const stranger = (number: number, name: string, gender: number): Person => ({
  uniquecode: `expired${number}`,
  name,
  mobile: `1390555010${number}`,
  avatar: `/uploads/avatar/visitor${number}-${gender}.svg`,
})

export function seedVisitors(school: School): VisitorTables {
  const now = school.clock.now()
  const [father, mother] = guardiansOf(school, [named(school, 'student')])
  const teacher = named(school, 'teacher')
  const agreed = { status: STATUS.agreed }
  const refused = { status: STATUS.refused }
  // Four pending, five agreed and three refused. One agreed visit lies in the past without an
  // arrival, so the home summary leaves it out.
  const drafts: Draft[] = [
    [father, 'admin', 0, 16.5, '家长', '商谈家委会工作'],
    [
      stranger(1, '高振华', 1),
      'admin',
      1,
      9,
      '业务',
      '供餐公司到食堂检查留样柜',
      { number: 2, car: '皖E52K18' },
    ],
    [stranger(2, '何雅文', 2), 'teacher', 1, 10, '业务', '送课外读物样书', { car: '皖E7D236' }],
    [teacher, 'bureau2', 3, 14, '业务', '报送教研材料'],
    [father, 'teacher', 2, 15, '家长', '了解孩子的阅读情况', agreed],
    [teacher, 'bureau', 4, 9, '拜访', '课题开题咨询', agreed],
    [stranger(3, '邓思齐', 1), 'admin', 2, 10, '应聘', '物理教师试讲', agreed],
    [stranger(4, '潘悦', 2), 'teacher', -1, 14, '拜访', '毕业生看望老师', { ...agreed, number: 3 }],
    [mother, 'teacher', -1, 8, '家长', '给孩子送药', { ...agreed, result: 1 }],
    [stranger(5, '曹立新', 1), 'teacher', -2, 11, '其他', '介绍校外培训课程', refused],
    [father, 'leader', -4, 10, '家长', '旁听数学课', refused],
    [stranger(6, '马会军', 1), 'admin', -5, 9, '业务', '检修消防设施', refused],
  ]
  // A reason missing from `REASONS` has no `value` to read, so a misspelt draft makes seeding
  // fail.
  const visits = drafts.map(([person, account, days, hour, reason, visittext, more], at): Visit => {
    const host = named(school, account)
    const start_time = startOfDay(now) + days * DAY + hour * HOUR
    // Keeps the announcement before both the visit and the present. At 10:00, the second draft,
    // due tomorrow, was announced 100 minutes earlier, at 08:20.
    const create_time = Math.min(start_time, now) - (at + 1) * 50 * MINUTE
    // `more` is spread last to override the defaults above it. `result_time` is worked out from
    // it, so the visit of 08:00 that arrived gets 08:05.
    return {
      id: nextId(school),
      school_id: host.school_id,
      owner: person.uniquecode,
      receptcode: host.uniquecode,
      hasHost: true,
      type: REASONS.find(({ text }) => text === reason)!.value,
      visittext,
      name: person.name,
      tel: person.mobile,
      car: '',
      number: 1,
      photo: `image|${person.avatar}|${create_time}|${person.name}`,
      start_time,
      create_time,
      status: STATUS.pending,
      result: 0,
      result_time: more?.result ? start_time + 5 * MINUTE : 0,
      ...more,
    }
  })
  const codes = [
    { code: GATE_CODES.school, unit_id: SCHOOL_ID, bureauable: 0 },
    { code: GATE_CODES.bureau, unit_id: BUREAU_ID, bureauable: 1 },
  ]
  // Keys are added as visitors identify themselves through `getOpenidkey`.
  return { visits, keys: new Map(), codes }
}
