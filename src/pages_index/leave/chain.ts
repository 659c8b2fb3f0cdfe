/** Suggests the approvers and readers of a leave, based on departments, duty roster and the school's settings. */
import { dutyOn } from '@/app/contact-book'
import { sameId } from '@/common/list'
import { rowsIn } from '@/common/stored'
import { unique } from '@/lib/arr'
import { split } from '@/lib/text'
import { date } from '@/lib/time'
import { empty, toText, type Row } from '@/lib/utils'
import { state, type ContactGroup, type ContactMember } from '@/store'
import { hasExtension, STUDENT_LEAVE, type Entry, type LeaveClass, type LeaveRow } from './record'
import { GATE } from './texts'

export const HEAD_TEACHER = '班主任'
const DORMITORY_KEEPER = '19'

export interface Proposal {
  /** Everybody who can approve, in order. */
  approvalDataList: Entry[]
  /** The first of them, who are always asked. */
  defaultList: Entry[]
}

export const holds = (list: Entry[], { id }: Pick<Row, 'id'>): boolean =>
  list.some((entry) => sameId(entry.id, id))

/** A setting of this school, or of the first school that has it. */
export function unitSetting(name: string, school_id?: unknown): number {
  const settings = Object.values<unknown>(state.vuex_user.unitconfig ?? {}).flatMap((school) =>
    rowsIn(school)
      .filter((setting) => setting.name === name)
      .slice(0, 1),
  )
  const setting = settings.find((one) => sameId(one.school_id, school_id)) ?? settings.at(0)
  return Number(setting?.data) || 0
}

const approvernum = (memitem?: ContactMember) => Math.max(unitSetting('approver', memitem?.school_id), 0)

export const addapprover = (memitem?: ContactMember): boolean =>
  unitSetting('addapprover', memitem?.school_id) === 1

const staff = () => state.vuex_contact.mems ?? []

export const departmentOf = (id: unknown) => state.vuex_contact.departes?.find((one) => sameId(one.id, id))

/** Whether the signed-in member is a head teacher of the class. */
export function headsClass({ header, headers }: ContactGroup): boolean {
  return [header, ...split(headers)].some((id) => sameId(id, state.vuex_user.userInfo?.mem_id))
}

/** The member ids of those in charge of today's duty, one for each school. */
function dutyHeads(): string[] {
  const codes = [...dutyOn(date('www'), state.vuex_user.duty).values()].map(([first]) => first)
  return staff()
    .filter(({ fromid }) => fromid && codes.includes(fromid))
    .map(({ memid }) => toText(memid))
}

/** One head of each department, from this one up to the top, with the department's name. */
function headsAbove(departId: unknown, leaveclass: LeaveClass, applicantId: unknown): Entry[] {
  const onDuty = dutyHeads()
  const passed = new Set<ContactGroup>()
  const heads: Entry[] = []
  for (let at = departmentOf(departId); at && !passed.has(at); at = departmentOf(at.pid)) {
    passed.add(at)
    const isOwn = leaveclass !== STUDENT_LEAVE && sameId(at.header, applicantId)
    if (empty(at.header) || isOwn) continue
    const ids = split(at.header)
    heads.push({
      id: ids.find((id) => onDuty.includes(id)) ?? ids[0],
      name: toText(at.shortname || at.username),
    })
  }
  return heads
}

function withOwnName({ id, name }: Entry): Entry {
  return { id, name: name + toText(staff().find(({ memid }) => sameId(memid, id))?.username) }
}

function headTeacherOf(classitem?: ContactGroup): Entry[] {
  if (!classitem || empty(classitem.header)) return []
  const ownId = headsClass(classitem) ? state.vuex_user.userInfo?.mem_id : undefined
  const head = staff().find(({ memid }) => sameId(memid, classitem.header) || sameId(memid, ownId))
  return head ? [{ id: toText(head.memid), name: HEAD_TEACHER + toText(head.username) }] : []
}

export interface Application {
  leaveclass: LeaveClass
  classitem?: ContactGroup
  departitem?: ContactGroup
  memitem?: ContactMember
  /** Why nobody can apply for this person in this class. */
  fault?: string
}

/** The approvers for the form. If somebody heads several departments, the first position and the last name are used. */
export function proposeApprovers({ leaveclass, classitem, departitem, memitem }: Application): Proposal {
  const heads = headsAbove(departitem?.id, leaveclass, state.vuex_user.userInfo?.mem_id)
  const chain = [...new Map(heads.map((head) => [head.id, head])).values()].map(withOwnName)
  const approvalDataList = [...headTeacherOf(classitem), ...chain]
  return { approvalDataList, defaultList: approvalDataList.slice(0, approvernum(memitem)) }
}

/** The person on leave, from the contact book or, if they aren't in it, from the leave itself. */
export function applicantOf({ memcode = '', unit_id, name, class_id }: LeaveRow): ContactMember {
  const people = toText(memcode).startsWith('stu') ? state.vuex_contact.stumem : staff()
  const known = people?.find(({ fromid }) => fromid === memcode)
  return known ?? { school_id: unit_id, fromid: memcode, username: name, class_id }
}

/** The approvers for the approval page: those that are stored take the place of the suggested ones. */
export function proposalOf(row: LeaveRow): Proposal {
  const stored = hasExtension(row) ? row.approver2 : row.approver
  const memitem = applicantOf(row)
  const departitem = departmentOf(row.depart_id)
  const heads = empty(departitem?.header) ? [] : headsAbove(row.depart_id, row.leaveclass, memitem.memid)
  const headTeacher = stored.slice(0, 1).filter(({ name }) => name.startsWith(HEAD_TEACHER))
  const chain = [...headTeacher, ...heads.map(withOwnName)]
  const approvalDataList = chain.map((entry, place) => stored[place] ?? entry)
  const defaultList = approvalDataList.slice(0, Math.min(approvernum(memitem), stored.length))
  return { approvalDataList, defaultList }
}

/** The people who can be chosen in addition to the default approvers. */
export function candidatesOf({ approvalDataList, defaultList }: Proposal): Entry[] {
  return unique(approvalDataList, 'id').filter((entry) => !holds(defaultList, entry))
}

/** Applies the user's choice to the stored list. Only people who were offered and haven't answered can be removed. */
export function revisedList(current: Entry[], offered: Entry[], chosen: Entry[]): Entry[] {
  const kept = current.filter((entry) => entry.result || !holds(offered, entry) || holds(chosen, entry))
  return unique([...kept, ...chosen], 'id').map((entry) => ({ ...entry, result: entry.result ?? 0 }))
}

function guardiansOf(student: ContactMember): Entry[] {
  return (state.vuex_contact.parmem ?? []).flatMap(({ memid, fromid, username }) => {
    const isFirst = sameId(memid, student.firstparent)
    if (!isFirst && !sameId(memid, student.secondparent)) return []
    const relation = isFirst ? student.first_relation : student.second_relation
    return { id: toText(fromid), name: toText(relation) + toText(username) }
  })
}

const copyListOf = (memitem?: ContactMember) =>
  rowsIn(state.vuex_user.sender).filter(({ school_id }) => sameId(school_id, memitem?.school_id))

function readerOf(reader: Row): Entry {
  const [name, position] = [toText(reader.name), toText(reader.role_name)]
  return { id: toText(reader.id), name: name.includes(position) ? name : position + name }
}

/** Everybody who can receive a copy, and those who do by default. */
export function proposeReaders({ leaveclass, memitem }: Application): {
  sendDataList: Entry[]
  sendList: Entry[]
} {
  if (!memitem) return { sendDataList: [], sendList: [] }
  const { role, userInfo } = state.vuex_user
  const isStudentLeave = leaveclass === STUDENT_LEAVE
  const guardians = isStudentLeave ? guardiansOf(memitem) : []
  const guardian = guardians.filter(({ id }) => role !== 'parent' || id === userInfo?.uniquecode).slice(0, 1)
  const readers = copyListOf(memitem).map(readerOf)
  const gates = !isStudentLeave || role === 'teach' ? readers.filter(({ name }) => name.includes(GATE)) : []
  return {
    sendDataList: unique([...guardians, ...readers], 'id'),
    sendList: unique([...guardian, ...gates], 'id'),
  }
}

/** Whether a dormitory keeper of the student's school is among the readers. */
export function dormable(sendList: Entry[], memitem?: ContactMember): boolean {
  return copyListOf(memitem).some(
    (reader) => split(reader.role_id).includes(DORMITORY_KEEPER) && holds(sendList, { id: reader.id }),
  )
}

export function dormitoryKeeperOf(memitem?: ContactMember): Entry | undefined {
  const keeper = copyListOf(memitem).find(({ role_name }) => role_name === '宿管')
  return keeper && { id: toText(keeper.id), name: toText(keeper.name), result: 0 }
}
