import { hasPosition, memberById, staffOf } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

export const STATUS = { reported: 0, accepted: 1, repairing: 2, repaired: 3, rated: 4 }
const DISPATCHER = 10

export interface Report {
  id: number
  school_id: number
  /** the reporter's id */
  mem_id: number
  /** 0 to 6 */
  type: number
  location: string
  /** HTML, including pictures */
  content: string
  status: number
  /** the worker's `mem_id`; 0 if there is none */
  repaierid: number
  /** the worker's notes */
  info: string
  /** the rating in stars; 0 until it is rated */
  evaluate: number
  create_time: number
}

export interface RepairTables {
  /** newest first */
  reports: Report[]
  /** by `mem_id`: the types of repair that a worker does, as a comma list */
  workers: Map<number, string>
}

export const UNHANDLED = { status: STATUS.reported, repaierid: 0, info: '', evaluate: 0 }

export const isDispatcher = (member: Member) => hasPosition(member, DISPATCHER)

const isWorker = (school: School, member: Member) => school.repair.workers.has(member.mem_id)

export const isRepairStaff = (school: School, member: Member) =>
  isDispatcher(member) || isWorker(school, member)

export function repairStaff(school: School, school_id: number): Member[] {
  return staffOf(school, school_id).filter((member) => isRepairStaff(school, member))
}

const meminfo = (member?: Member) => (member ? member.name + member.mobile : '')

/** The workers, in the form of the setting `repairmem`. */
export function workerList(school: School, school_id: number) {
  return staffOf(school, school_id)
    .filter((member) => isWorker(school, member))
    .map((worker) => ({
      id: worker.mem_id,
      meminfo: meminfo(worker),
      memcode: worker.uniquecode,
      type: school.repair.workers.get(worker.mem_id),
    }))
}

export function reportView(school: School, report: Report) {
  const { name = '', mobile = '' } = memberById(school, report.mem_id) ?? {}
  return { ...report, mem_name: name, mobile, repaier: meminfo(memberById(school, report.repaierid)) }
}
