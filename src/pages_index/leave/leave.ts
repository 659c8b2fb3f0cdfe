/** The tabs of the applicant's list, and what can be done with its rows. */
import { date } from '@/lib/time'
import { state } from '@/store'
import { unitSetting } from './chain'
import { hasExtension, STATUS, STUDENT_LEAVE, type LeaveClass, type LeaveRow } from './record'

export const PENDING_TAB = 0
export const RUNNING_TAB = 1
export const DECIDED_TAB = 2

export const TAB_BARS = [
  { value: PENDING_TAB, name: '待审批', status: '0' },
  { value: RUNNING_TAB, name: '审批中', status: '1' },
  { value: DECIDED_TAB, name: '已审批', status: '-1,2' },
  { value: 3, name: '已撤回', status: '3' },
  { value: 4, name: '已销假', status: '4' },
]

/** In seconds. A leave that is overdue by more than this can't be extended. */
const LAST_CHANCE = 604_800

export function tabFilter(navIndex: number) {
  return {
    status: (TAB_BARS[navIndex] ?? TAB_BARS[PENDING_TAB]).status,
    tabs: JSON.stringify(TAB_BARS.map(({ value, status }) => ({ value, status }))),
  }
}

/** Whether the school allows this member to end an approved leave. */
export function leavendable(): boolean {
  const { role, userInfo } = state.vuex_user
  return role === 'teach' && unitSetting('leavendable', userInfo?.school_id) === 1
}

export const getEndable = ({ status, status2 }: LeaveRow): boolean =>
  status !== STATUS.ended && [status, status2].includes(STATUS.approved)

export const getResume = (row: LeaveRow): boolean =>
  row.status === STATUS.approved && !hasExtension(row) && row.endtime >= -LAST_CHANCE

export function overdueReminder(leaveclass: LeaveClass): string {
  if (leaveclass !== STUDENT_LEAVE) return '尽快找第一审批人销假'
  return state.vuex_user.role === 'teach' ? '尽快在审批列表中销假' : '尽快找班主任销假'
}

/** A temperature report while it is being typed. `upstatus` says whether its fields are shown. */
export const emptyReport = () => ({ time: date('yy-mm-dd'), temperature: '', upstatus: false })
