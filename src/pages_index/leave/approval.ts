/** What approvers see and can do with a leave in their list. */
import { sameId } from '@/common/list'
import { rowsIn } from '@/common/stored'
import { toText } from '@/lib/utils'
import { state } from '@/store'
import { addapprover, applicantOf, proposalOf } from './chain'
import { hasExtension, STATUS, type Entry, type LeaveRow } from './record'
import { GATE } from './texts'

const isOwn = ({ id }: Entry) => sameId(id, state.vuex_user.userInfo?.mem_id)

/** Whether it is the member's turn: everybody before them has decided. */
export function hasTurnCome({ approver, approver2 }: LeaveRow): boolean {
  const chain = approver2.length ? approver2 : approver
  return chain.slice(0, Math.max(chain.findIndex(isOwn), 0)).every(({ result }) => result)
}

/** The member's entry among the approvers, preferably of the extension. */
export function approveritem(row: LeaveRow): Entry | undefined {
  return (hasExtension(row) ? row.approver2.find(isOwn) : undefined) ?? row.approver.find(isOwn)
}

export function isUndecided(row: LeaveRow): boolean {
  return [row.status, row.levelstatus].some(
    (status) => status === STATUS.pending || status === STATUS.running,
  )
}

export const isAdjustable = ({ status, status2 }: LeaveRow): boolean =>
  status === STATUS.ended || [status, status2].includes(STATUS.approved)

export const mayAddTo = (row: LeaveRow): boolean => addapprover(applicantOf(row))

/** Whether the member can add approvers. `xujia` means that those of the extension are shown. */
export function getAddApprover(row: LeaveRow, xujia = hasExtension(row)): boolean {
  const { approvalDataList, defaultList } = proposalOf(row)
  const shown = xujia ? row.approver2 : row.approver
  return mayAddTo(row) && (approvalDataList.length > defaultList.length || shown.length < defaultList.length)
}

/** The readers to choose from. Gate keepers aren't asked again for an extension. */
export function readerCandidates(offered: unknown, row: LeaveRow): Entry[] {
  return rowsIn(offered)
    .map(({ id, name, role_name }) => ({
      id: toText(id),
      name: (role_name === name ? '' : toText(role_name)) + toText(name),
    }))
    .filter(({ name }) => !hasExtension(row) || !name.startsWith(GATE))
}

export const confirmedFirst = (readers: Entry[]): Entry[] => [
  ...readers.filter(({ result }) => result === 1),
  ...readers.filter(({ result }) => result !== 1),
]
