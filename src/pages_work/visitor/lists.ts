import type { Linked } from '@/common/notices'
import type { Loose } from '@/store'
import type { VisitRecord } from './record'

export const APPROVAL_TABS = [
  { value: 0, name: '待审批', status: '0', result: '0' },
  { value: 1, name: '已审批', status: '1,2', result: '0' },
  { value: 2, name: '已到访', status: '1', result: '1,2' },
]

export const APPOINTMENT_TABS = [
  { value: 0, name: '预约中', status: '0' },
  { value: 1, name: '已通过', status: '1' },
  { value: 2, name: '已拒绝', status: '2' },
]

const LAST_TAB = 2

/** The `data` of the reply to `getVisitIndex`. */
export interface VisitList extends Linked {
  rows?: VisitRecord[]
  total?: Loose
  /** The numbers on the badges for the host's and the visitor's list. */
  receptno?: Loose
  visitno?: Loose
}

type Options = Partial<Record<'id' | 'msgid' | 'act' | 'status', string>>

const tabAt = (id?: string) => Math.max(0, Math.min(Math.trunc(Number(id)) || 0, LAST_TAB))

export function firstApprovalTab({ id, msgid, act = 'add' }: Options): number {
  if (!msgid || act === 'add') return tabAt(id)
  return act === 'gate' ? LAST_TAB : 0
}

export function firstAppointmentTab({ id, msgid, act = 'agree', status = '1' }: Options): number {
  if (!msgid) return tabAt(id)
  return act === 'agree' ? tabAt(status) : 0
}

/** Whether a text is a number. An empty one counts as such. */
const isNumber = (text: string) => !Number.isNaN(Number(text))

export function approvalFilters(navIndex: number, search: string) {
  const { status, result } = APPROVAL_TABS[navIndex] ?? APPROVAL_TABS[0]
  const tabs = JSON.stringify(APPROVAL_TABS, ['value', 'status', 'result'])
  return { status, result, tabs, [isNumber(search) ? 'tel' : 'name_s']: search }
}

export function appointmentFilters(navIndex: number, search: string) {
  const tabs = JSON.stringify(APPOINTMENT_TABS, ['value', 'status'])
  return { status: navIndex, tabs, [isNumber(search) ? 'recepttel' : 'recept']: search }
}

/** Whether the member only works at the gate. With further positions, they are treated like other hosts. */
export const isGateKeeper = (roleId?: Loose): boolean => Number(roleId) === 20
