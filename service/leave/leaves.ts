import {
  DAY,
  DICTIONARY,
  found,
  guardiansOf,
  HOUR,
  memberOf,
  MINUTE,
  refuse,
  relationOf,
} from '../core/index.ts'
import type { Call, Member, School } from '../core/index.ts'

export const STATUS = { refused: -1, pending: 0, running: 1, approved: 2, revoked: 3, ended: 4 }

export const STUDENT_LEAVE = 1
const GONE = '请假已经删除'
export const TYPE_GROUPS: Record<number, string> = { 1: '学生请假类型', 2: '教职工请假类型', 3: '出差类型' }

/** An approver or reader, identified by member id or code. */
export interface Entry {
  id: string
  name: string
  /** 0 pending, 1 agreed or confirmed, -1 refused */
  result: number
  shendate?: number
  idea?: string
}

/** An application, or its extension. */
export interface Stage {
  /** "3.5d" is 3 days and 5 hours, "2.30h" 2 hours and 30 minutes */
  duration: string
  /** the part that doesn't count as leave, in the same unit as `duration` */
  durationno: string
  reason: string
  /** how many lessons are replaced, and by whom */
  num: string
  teach: string
  approver: Entry[]
  ccer: Entry[]
  status: number
}

export interface Leave extends Stage {
  id: number
  leaveclass: number
  /** the codes of the person on leave and of the applicant */
  memcode: string
  asker: string
  name: string
  unit_id: number
  class_id: number
  depart_id: number
  dorm: string
  leavetype: number
  audio: string
  temperature: string
  location: string
  annex: string
  start_time: number
  create_time: number
  /** 0 until the leave is ended or revoked */
  back_time: number
  extension?: Stage
}

/** The part that is being decided, or was decided last: the extension, if there is one. */
export const stageOf = (leave: Leave): Stage => leave.extension ?? leave

export const isOpen = ({ status }: Stage) => status === STATUS.pending || status === STATUS.running

function spanOf({ duration, durationno }: Stage): number {
  const units = duration.endsWith('d') ? [DAY, HOUR, MINUTE] : [HOUR, MINUTE, 1]
  const seconds = (code: string) =>
    code.split('.').reduce((sum, part, place) => sum + (parseInt(part) || 0) * units[place], 0)
  return seconds(duration) + seconds(durationno)
}

export const endOf = (leave: Leave): number => leave.start_time + spanOf(leave)

/** When the leave ends, including an approved extension. */
export function lastEndOf(leave: Leave): number {
  const { extension } = leave
  return endOf(leave) + (extension?.status === STATUS.approved ? spanOf(extension) : 0)
}

/** Whether an entry is that of a member. Guardians are listed by code, but answer with their id. */
const isEntryOf = (member: Member, { id }: Pick<Entry, 'id'>) =>
  id === String(member.mem_id) || id === member.uniquecode

export const entryOf = (entries: Entry[], member: Member) => entries.find((entry) => isEntryOf(member, entry))

export const membersOf = (school: School, entries: Pick<Entry, 'id'>[]): Member[] =>
  entries.flatMap((entry) => school.members.find((member) => isEntryOf(member, entry)) ?? [])

/** Identifies the leave in messages that ask for a decision. */
export const taskOf = ({ id }: Leave) => `leave ${id}`

/** Whether a member only works at the gate. With further positions, they are treated like other readers. */
export const isGateKeeper = ({ role_id }: Member) => role_id === '20'

export const nextApprover = (stage: Stage) =>
  isOpen(stage) ? stage.approver.find(({ result }) => !result) : undefined

/** The approvers who have been asked: those who have answered, and the next one unless somebody has refused. */
export function askedApprovers({ approver, status }: Stage): Entry[] {
  const next = status === STATUS.refused ? undefined : approver.find(({ result }) => !result)
  return approver.filter((entry) => entry.result || entry === next)
}

/** Whether the leave was approved, even if it was ended or revoked later. */
export const wasApproved = ({ approver, status }: Stage): boolean =>
  status >= STATUS.approved && approver.every(({ result }) => result > 0)

/** When the person returned, or until when the leave lasts. */
export const awayUntil = (leave: Leave): number =>
  wasApproved(leave) ? Math.min(lastEndOf(leave), leave.back_time || Infinity) : 0

const isOff = ({ status }: Stage) => status === STATUS.refused || status === STATUS.revoked

/** The readers of the leave itself and of what is being decided. */
export const allReaders = (school: School, leave: Leave): Entry[] =>
  [leave, stageOf(leave)].flatMap((stage) => presentReaders(school, leave, stage))

/** Whether a reader still has to answer. If an extension was refused, the leave itself still needs it. */
export function awaitsReader(school: School, leave: Leave, member: Member): boolean {
  const isGate = isGateKeeper(member)
  const stage = isGate || isOff(stageOf(leave)) ? leave : stageOf(leave)
  const isDue = isGate ? leave.status === STATUS.approved : !isOff(stage)
  return isDue && entryOf(presentReaders(school, leave, stage), member)?.result === 0
}

/** The guardians who can confirm the leave for the gate, as long as none of them has. */
export function awaitedGuardians(school: School, leave: Leave): Member[] {
  const guardians = presentReaders(school, leave).filter(({ id }) => id.startsWith('par'))
  return guardians.some(({ result }) => result === 1) ? [] : membersOf(school, guardians)
}

export function guardiansOfLeave(school: School, { memcode }: Pick<Leave, 'memcode'>): Member[] {
  const person = memberOf(school, memcode)
  return person ? guardiansOf(school, [person]) : []
}

/** The guardians as possible readers of a leave. */
export function guardianChoices(school: School, { memcode }: Pick<Leave, 'memcode'>) {
  const person = memberOf(school, memcode)
  if (!person) return []
  return guardiansOf(school, [person]).map((guardian) => ({
    id: guardian.uniquecode,
    name: guardian.name,
    role_name: relationOf(person, guardian),
  }))
}

/** Parents have to do with a leave only while they are guardians. */
export const mayFollow = (school: School, leave: Leave, member: Member) =>
  !member.uniquecode.startsWith('par') || guardiansOfLeave(school, leave).includes(member)

/** The readers of a leave or its extension. What a former guardian hasn't confirmed is up to another one. */
export function presentReaders(school: School, leave: Leave, { ccer }: Stage = leave): Entry[] {
  const guardians = guardianChoices(school, leave)
  const others = guardians
    .filter(({ id }) => !ccer.some((entry) => entry.id === id))
    .map(({ id, name, role_name }) => ({ id, name: role_name + name, result: 0 }))
  return ccer.flatMap((entry) => {
    const isFormer = entry.id.startsWith('par') && !guardians.some(({ id }) => id === entry.id)
    return isFormer && !entry.result ? others.splice(0, 1) : entry
  })
}

/** The person on leave, the applicant and the guardians. */
export function applicantsOf(school: School, leave: Leave): Member[] {
  const people = [leave.memcode, leave.asker].flatMap((code) => memberOf(school, code) ?? [])
  return [...people, ...guardiansOfLeave(school, leave)].filter((person) => mayFollow(school, leave, person))
}

export const isApplicant = ({ school, member }: Call, leave: Leave) =>
  applicantsOf(school, leave).includes(member)

export const isApprover = ({ member }: Call, leave: Leave) =>
  Boolean(entryOf([...leave.approver, ...stageOf(leave).approver], member))

export function requestedLeave({ school, member, params }: Call): Leave {
  const ofSchool = school.leave.leaves.filter(({ unit_id }) => unit_id === member.school_id)
  const leave = found(ofSchool, params.id, GONE)
  return mayFollow(school, leave, member) ? leave : refuse(GONE)
}

export function typeName({ leavetype }: Leave): string {
  const type = DICTIONARY.find(({ id }) => id === leavetype)
  return type?.dataalias || type?.datavalue || ''
}

function extensionView(school: School, leave: Leave, extension: Stage) {
  const readers = presentReaders(school, leave, extension)
  return {
    duration2: extension.duration,
    durationno2: extension.durationno,
    reason2: extension.reason,
    num2: extension.num,
    teach2: extension.teach,
    approver2: JSON.stringify(extension.approver),
    ccer2: readers.length ? JSON.stringify(readers) : '',
    status2: extension.status,
    end_time2: endOf(leave) + spanOf(extension),
  }
}

/** The record in the form that the app expects. */
export function leaveView(school: School, leave: Leave) {
  const { extension, ...fields } = leave
  const departmentOf = (id?: number) => school.departments.find((department) => department.id === id)
  const department = departmentOf(leave.depart_id)
  const person = memberOf(school, leave.memcode)
  const readers = presentReaders(school, leave)
  return {
    ...fields,
    classname: school.classes.find(({ id }) => id === leave.class_id)?.classname ?? '',
    departname: department?.username ?? '',
    departpidname: departmentOf(department?.pid)?.username ?? '',
    leavetypetext: typeName(leave),
    background: person?.background || person?.avatar || '',
    end_time: endOf(leave),
    back_time: leave.back_time || '',
    approver: JSON.stringify(leave.approver),
    ccer: readers.length ? JSON.stringify(readers) : '',
    ...(extension && extensionView(school, leave, extension)),
  }
}
