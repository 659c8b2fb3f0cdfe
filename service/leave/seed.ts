/*
 * Builds the leaves a school starts with, dated relative to its clock. A Parties object names the
 * applicant, approvers and readers, a Story adds what is particular to one leave, and leaveOf
 * merges the two, with `answered` filling in results and their times. seedLeaves reads the clock
 * once, passes that time to the builders and numbers their combined result. Members, classes and
 * departments must already be in the school, because the lookups assume that they find something.
 */
import {
  DAY,
  entryId,
  guardiansOf,
  HOUR,
  memberById,
  MINUTE,
  named,
  SAMPLES,
  startOfDay,
  studentsOf,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { STATUS, STUDENT_LEAVE, TYPE_GROUPS } from './leaves.ts'
import type { Entry, Leave, Stage } from './leaves.ts'

/** A leave in short form. `results` are the approvers' answers so far, `read` those of the readers. */
interface Story extends Partial<Leave> {
  /**
   * The type's name, which leaveOf turns into an id within the type group of the leave's class.
   */
  type: string
  start_time: number
  duration: string
  /**
   * In the order of the approvers: above zero approves, below zero refuses, and a place left out
   * counts as 0, unanswered.
   */
  results?: number[]
  read?: number[]
  /**
   * Stored with the last approver who answered, so it needs at least one entry in `results`.
   */
  idea?: string
}

/**
 * Who takes part in a leave, with all answers still open. Several stories can use one object,
 * since leaveOf copies the entries before it fills in answers.
 */
interface Parties {
  person: Member
  asker: Member
  leaveclass: number
  depart_id: number
  approver: Entry[]
  ccer: Entry[]
}

const entry = (id: string | number, name: string): Entry => ({ id: String(id), name, result: 0 })

function headOf(school: School, departmentId: number): Entry {
  const { header, username } = school.departments.find(({ id }) => id === departmentId)!
  const head = memberById(school, parseInt(header))!
  return entry(head.mem_id, username + head.name)
}

/**
 * extensionOf recognises the gate by the prefix 门卫, so the two have to change together.
 */
function gateOf(school: School): Entry {
  const { mem_id, name } = named(school, 'gate')
  return entry(mem_id, `门卫${name}`)
}

/** The people involved in a student's leave. The first guardian applies for it, unless another is given. */
function studentParties(school: School, person: Member, asker?: Member): Parties {
  const { header, depart_id } = school.classes.find(({ id }) => id === person.classes[0].class_id)!
  const [guardian] = guardiansOf(school, [person])
  // Becomes a reader only if the guardian applies; with an explicit asker, the gate takes this
  // second place.
  const leader = named(school, 'leader')
  return {
    person,
    asker: asker ?? guardian,
    leaveclass: STUDENT_LEAVE,
    depart_id,
    approver: [entry(header, `班主任${memberById(school, header)!.name}`), headOf(school, depart_id)],
    ccer: [
      entry(guardian.uniquecode, person.first_relation + guardian.name),
      asker ? gateOf(school) : entry(leader.uniquecode, leader.role_name + leader.name),
    ],
  }
}

/**
 * Department ids. A staff leave goes to the head of department 2 first, then to the head of
 * department 1.
 */
const [HEAD_OFFICE, ACADEMIC_OFFICE] = [1, 2]

function staffParties(school: School, account: string, leaveclass: number): Parties {
  const person = named(school, account)
  const approver = [headOf(school, ACADEMIC_OFFICE), headOf(school, HEAD_OFFICE)]
  return { person, asker: person, leaveclass, depart_id: ACADEMIC_OFFICE, approver, ccer: [gateOf(school)] }
}

/**
 * Returns copies of the entries, with results filled in by position and nine minutes apart: the
 * second answer is dated `since` plus 18 minutes. An unanswered entry gets no `shendate`, and
 * results beyond the last entry are ignored.
 */
function answered(entries: Entry[], results: number[], since: number): Entry[] {
  return entries.map((one, place) => {
    const result = results[place] ?? 0
    return { ...one, result, ...(result !== 0 && { shendate: since + (place + 1) * 9 * MINUTE }) }
  })
}

/**
 * The story's remaining fields are spread last, so they replace defaults such as `status` and
 * `back_time`.
 */
function leaveOf(now: number, { person, asker, ...parties }: Parties, story: Story): Omit<Leave, 'id'> {
  const { type, results = [], read = [], idea, ...fields } = story
  // Keeps the application in the past even if the leave starts later. A leave that started at 8:00
  // four days ago was created at 6:00, approved at 6:09 and 6:18, and read at 7:09 and 7:18.
  const create_time = Math.min(story.start_time, now) - 2 * HOUR
  const approver = answered(parties.approver, results, create_time)
  if (idea) approver[results.length - 1].idea = idea
  return {
    ...parties,
    memcode: person.uniquecode,
    asker: asker.uniquecode,
    name: person.name,
    unit_id: person.school_id,
    class_id: parties.leaveclass === STUDENT_LEAVE ? person.classes[0].class_id : 0,
    leavetype: entryId(TYPE_GROUPS[parties.leaveclass], type),
    ...{ dorm: '', audio: '', temperature: '', location: '', annex: '' },
    ...{ durationno: '', reason: '', num: '', teach: '' },
    status: STATUS.pending,
    create_time,
    back_time: 0,
    approver,
    ccer: answered(parties.ccer, read, create_time + HOUR),
    ...fields,
  }
}

const APPROVED = { status: STATUS.approved, results: [1, 1] }
/**
 * Also fits a staff leave, whose single reader takes only the first `read` answer.
 */
const ENDED = { status: STATUS.ended, results: [1, 1], read: [1, 1] }

/** Returns a time, given in days from today and hours of that day. */
const dayFrom =
  (now: number) =>
  (days: number, hours = 8) =>
    startOfDay(now) + days * DAY + hours * HOUR

/**
 * The same approvers decide anew, with times counted from `since`, while the readers start
 * unanswered. `fields` replace the defaults of one day and pending.
 */
function extensionOf(
  { approver, ccer }: Parties,
  fields: Partial<Stage>,
  results: number[],
  since: number,
): Stage {
  const blank = { duration: '1.0d', durationno: '', reason: '', num: '', teach: '', status: STATUS.pending }
  // The gate isn't a reader of an extension, so that of a staff leave has no readers at all.
  const readers = ccer.filter(({ name }) => !name.startsWith('门卫'))
  return { ...blank, approver: answered(approver, results, since), ccer: readers, ...fields }
}

function studentLeaves(school: School, now: number) {
  const at = dayFrom(now)
  const [teacher, student] = [named(school, 'teacher'), named(school, 'student')]
  // Places 0 to 4 are used below, so the class needs at least five other students.
  const mates = studentsOf(school, student.classes[0].class_id).filter((mate) => mate !== student)
  const own = studentParties(school, student)
  const byGuardian = (place: number) => studentParties(school, mates[place])
  // With the teacher as asker the gate is the second reader, so `read: [1]` means that the
  // guardian has answered and the gate hasn't.
  const byTeacher = (place: number) => studentParties(school, mates[place], teacher)
  // Together with the first day this makes three, which matches a start four days ago and a return
  // one day ago, both at 8:00.
  const longer = { duration: '2.0d', reason: '仍有低烧，医生建议再休息两天', status: STATUS.approved }
  const stories: [Parties, Story][] = [
    [
      own,
      {
        type: '事假',
        start_time: at(2, 14),
        duration: '2.30h',
        reason: '到口腔医院复诊',
        location: '市口腔医院',
        audio: SAMPLES.sound,
      },
    ],
    [
      own,
      {
        ...ENDED,
        type: '发热',
        start_time: at(-4),
        duration: '1.0d',
        back_time: at(-1),
        reason: '夜里发烧，在家休息',
        temperature: `38.6,${at(-4, 0)}|38.1,${at(-3, 0)}|37.4`,
        annex: `image|${SAMPLES.picture}|${at(-4)}|,pdf|${SAMPLES.pdf}|${at(-4)}|门诊病历.pdf`,
        extension: extensionOf(own, longer, [1, 1], at(-4, 18)),
      },
    ],
    [
      own,
      {
        ...ENDED,
        type: '病假',
        start_time: at(-20),
        duration: '2.0d',
        back_time: at(-19, 14),
        reason: '肠胃炎',
      },
    ],
    [
      own,
      {
        type: '其他',
        start_time: at(-12),
        duration: '0.5d',
        status: STATUS.revoked,
        back_time: at(-12, 7),
        reason: '参加钢琴考级',
      },
    ],
    [
      byGuardian(0),
      {
        type: '事假',
        start_time: at(1),
        duration: '1.0d',
        status: STATUS.running,
        results: [1],
        reason: '回老家参加姐姐的婚礼',
      },
    ],
    [
      byGuardian(1),
      {
        type: '事假',
        start_time: at(-3),
        duration: '3.0d',
        status: STATUS.refused,
        results: [-1],
        idea: '临近考试，请改到假期',
        reason: '随家人外出旅行',
      },
    ],
    [
      byTeacher(2),
      {
        ...APPROVED,
        type: '病假',
        start_time: now - 20 * MINUTE,
        duration: '4.0h',
        read: [1],
        reason: '体育课扭伤脚踝，家长来接',
      },
    ],
    [
      byTeacher(3),
      {
        ...APPROVED,
        type: '事假',
        start_time: now - 2 * HOUR - 11 * MINUTE,
        duration: '2.0h',
        read: [1, 1],
        reason: '到派出所办理身份证',
      },
    ],
    [
      byTeacher(4),
      {
        ...APPROVED,
        type: '病假',
        start_time: now - 11 * DAY,
        duration: '3.0d',
        read: [1, 1],
        reason: '水痘，居家隔离',
      },
    ],
  ]
  return stories.map(([parties, story]) => leaveOf(now, parties, story))
}

function staffLeaves(school: School, now: number) {
  const at = dayFrom(now)
  const teacher = staffParties(school, 'teacher', 2)
  const trip = staffParties(school, 'teacher', 3)
  const office = staffParties(school, 'office', 2)
  // Sets neither status nor duration, so this extension is pending for one day while the leave
  // itself is approved.
  const longer = { reason: '术后需要再观察一天' }
  const stories: [Parties, Story][] = [
    [
      teacher,
      {
        ...APPROVED,
        type: '事假',
        start_time: at(3),
        duration: '2.0d',
        durationno: '2.0',
        num: '4',
        teach: '沈思远',
        reason: '陪父亲到省城就医',
        location: '省人民医院',
      },
    ],
    [
      teacher,
      {
        ...ENDED,
        type: '病假',
        start_time: at(-30, 13),
        duration: '4.0h',
        back_time: at(-30, 17),
        reason: '咽喉炎复查',
      },
    ],
    [
      trip,
      {
        type: '教研活动',
        start_time: at(5),
        duration: '1.5d',
        status: STATUS.running,
        results: [1],
        reason: '参加全市语文教学观摩',
        location: '市教研室',
        annex: `docx|${SAMPLES.office}|${at(0, 0)}|活动安排.docx`,
      },
    ],
    [
      office,
      {
        ...APPROVED,
        type: '病假',
        start_time: at(-2),
        duration: '3.0d',
        read: [1],
        reason: '阑尾手术',
        extension: extensionOf(office, longer, [], now),
      },
    ],
  ]
  return stories.map(([parties, story]) => leaveOf(now, parties, story))
}

/** A leave that the dormitory keeper receives a copy of. */
function boarderLeave(school: School, now: number) {
  // The classmates in studentLeaves come from the first six places of this list, so the eighth
  // isn't one of them.
  const boarder = studentsOf(school, named(school, 'student').classes[0].class_id)[7]
  const parties = studentParties(school, boarder)
  const { mem_id, name } = named(school, 'dorm')
  parties.ccer = [parties.ccer[0], entry(mem_id, `宿管${name}`)]
  return leaveOf(now, parties, {
    ...APPROVED,
    type: '事假',
    start_time: dayFrom(now)(1, 17),
    duration: '0.14d',
    dorm: '302',
    read: [1],
    reason: '回家给奶奶过生日',
  })
}

export function seedLeaves(school: School): Leave[] {
  const now = school.clock.now()
  const leaves = [boarderLeave(school, now), ...studentLeaves(school, now), ...staffLeaves(school, now)]
  // Ids follow the order of the list: 1 is the boarder's leave, 2 to 10 are the students' and 11
  // to 14 the staff's.
  return leaves.map((leave, at) => ({ id: at + 1, ...leave }))
}
