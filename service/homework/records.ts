import {
  childrenOf,
  classesOf,
  dateText,
  DAY,
  guardiansOf,
  isFromOutside,
  isStaff,
  list,
  MINUTE,
  moment,
  nameOf,
  refuse,
  studentsOf,
  text,
  timeText,
} from '../core/index.ts'
import type { Call, Fields, Member, School, SchoolClass } from '../core/index.ts'

export const ORDINARY = 1
export const COLLECTIVE = 2
export const FINISHED = 1
export const WORK = { opened: 0, submitted: 1, returned: 2, corrected: 3, graded: 4 }

export interface Task {
  id: number
  school_id: number
  sender: string
  year: string
  semester: number
  type: number
  title: string
  subjectid: number
  content: string
  method: number
  classids: string
  gradeid: string
  /** The classes of `gradeid` when the task was published, as they move up to the next grade each year. */
  gradeclasses: string
  starttime: number
  endtime: number
  visible: number
  delay: number
  answerflag: number
  /** if the answer is shown from a certain time on; otherwise 0 */
  answertime: number
  answer: string
  answerlist: string
  annexlist: string
  status: number
  comment: string
}

export interface Submission {
  id: number
  homeworkid: number
  stuid: string
  classid: number
  gradeid: number
  school_id: number
  status: number
  content: string
  annexlist: string
  content1: string
  annexlist1: string
  /** null until it is graded, as 0 is a valid grade */
  level: number | null
  review: string
  reviewlist: string
  reviewaudio: string
  repulse: string
  praise: number
  checker: string
  /** the marked pictures as JSON, or empty */
  checkes: string
  create_time: number
}

interface QuickComment {
  id: number
  school_id: number
  memid: number
  text: string
  quotes: number
}

export interface HomeworkTables {
  tasks: Task[]
  submissions: Submission[]
  quickComments: QuickComment[]
}

export const UNTOUCHED = {
  status: WORK.opened,
  content: '',
  annexlist: '',
  content1: '',
  annexlist1: '',
  level: null,
  review: '',
  reviewlist: '',
  reviewaudio: '',
  repulse: '',
  praise: 0,
  checker: '',
  checkes: '',
}

/** Whether a task can no longer be handed in. */
export function isClosed({ status, endtime, delay }: Task, now: number): boolean {
  return status === FINISHED || now > endtime + (delay === 1 ? DAY : 0)
}

export const wasHandedIn = ({ status }: Submission) => status !== WORK.opened

/** When families can see a task's answer: after grading, after submitting, or from a certain time on. */
export const ANSWER = { graded: 0, submitted: 1, timed: 2 }

/** The task's answer; '' if it can't be shown yet. `work` is the student's own submission. */
export function dueAnswer(school: School, task: Task, work?: Submission) {
  const { submitted, corrected, graded } = WORK
  const dueStatuses = {
    [ANSWER.graded]: [graded],
    [ANSWER.submitted]: [submitted, corrected, graded],
  }
  const isDue =
    task.answerflag === ANSWER.timed
      ? school.clock.now() >= task.answertime
      : dueStatuses[task.answerflag]?.includes(work?.status ?? WORK.opened)
  return { answer: isDue ? task.answer : '', answerlist: isDue ? task.answerlist : '' }
}

export const minuteText = (time: number) => (time ? `${dateText(time)} ${timeText(time)}` : '')

/** The texts that the request contains. null clears a field; missing ones aren't changed. */
export function givenTexts<Name extends string>(params: Fields, ...names: Name[]) {
  const given: Partial<Record<Name, string>> = {}
  for (const name of names) if (params[name] !== undefined) given[name] = text(params[name])
  return given
}

export function classesOfTask(school: School, task: Task): SchoolClass[] {
  const ids = list(task.type === COLLECTIVE ? task.gradeclasses : task.classids)
  return school.classes.filter(
    ({ id, school_id }) => school_id === task.school_id && ids.includes(String(id)),
  )
}

export const gradeClasses = (school: School, { school_id, gradeid }: Task) =>
  school.classes
    .filter((row) => row.school_id === school_id && String(row.grade_id) === gradeid)
    .map(({ id }) => id)
    .join(',')

export function teaches(school: School, member: Member, classid: number): boolean {
  return isStaff(member) && classesOf(school, member).some(({ id }) => id === classid)
}

/** Whether a member can read and grade the submissions. Teachers from other schools only can for their own tasks. */
export function mayMark(school: School, member: Member, task: Task, classid: number): boolean {
  return (
    teaches(school, member, classid) && (!isFromOutside(member, task) || task.sender === member.uniquecode)
  )
}

/** The page that a message about a task opens, or about one student's submission. */
export const linkTo = (homeworkid: number, stuid?: string) => ({
  url: '/pages_index/homework/homework',
  query: { msgid: homeworkid, ...(stuid && { memcode: stuid }) },
})

export const withGuardians = (school: School, students: Member[]) => [
  ...students,
  ...guardiansOf(school, students),
]

export function familiesOf(school: School, task: Task): Member[] {
  return withGuardians(
    school,
    classesOfTask(school, task).flatMap(({ id }) => studentsOf(school, id)),
  )
}

/** The student named in a request: the caller or the caller's child. */
export function ownStudent({ school, member }: Call, code: unknown): Member {
  const students = member.uniquecode.startsWith('stu') ? [member] : childrenOf(school, member)
  return students.find(({ uniquecode }) => uniquecode === text(code)) ?? refuse('只能查看和提交自己的作业')
}

/** Whether a task starts within the requested period. The end includes the whole day or minute. */
export function startsWithin({ starttime }: Task, { start_time_start, start_time_end }: Fields): boolean {
  const end = moment(start_time_end)
  const span = text(start_time_end).includes(':') ? MINUTE : DAY
  return starttime >= moment(start_time_start) && (!end || starttime < end + span)
}

export function submissionView(school: School, work: Submission) {
  const seconds = String(work.create_time % MINUTE).padStart(2, '0')
  return {
    ...work,
    checkes: work.checkes || null,
    create_time: `${minuteText(work.create_time)}:${seconds}`,
    stuname: nameOf(school, work.stuid),
    checkname: nameOf(school, work.checker),
  }
}
