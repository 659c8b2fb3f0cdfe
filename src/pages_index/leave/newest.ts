/** Reads the member's own leaves again, since other guardians and teachers may have changed them. */
import { convertReply, findRow, NEWEST } from '@/common/newest'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import type { Paged, Reply } from '@/lib/http'
import type { Row } from '@/lib/utils'
import { state } from '@/store'
import { getItemData, STATUS, type LeaveClass, type LeaveRecord, type LeaveRow } from './record'

const OPEN_OR_APPROVED = [STATUS.pending, STATUS.running, STATUS.approved].join()
/** Whoever has revoked a leave may ask for the same one again. */
const NOT_REVOKED = [STATUS.refused, OPEN_OR_APPROVED, STATUS.ended].join()

const ownLeaves = (leaveclass: LeaveClass, query: Row, status = OPEN_OR_APPROVED) =>
  api.leaveIndex<Paged<LeaveRecord>>({
    ...query,
    flag: 'leave',
    leaveclass,
    status,
    tabs: JSON.stringify([{ value: 0, status }]),
    memcode: state.vuex_user.userInfo?.uniquecode,
    cachetime: 0,
  })

export const newestLeave = ({ id, leaveclass }: LeaveRow): Promise<Reply<LeaveRow>> =>
  convertReply(
    findRow(id, (query) => ownLeaves(leaveclass, query)),
    getItemData,
  )

/** The newest leaves of one person: the member's own list also has those of siblings or of a whole class. */
export const leavesOf = (memcode: string, leaveclass: LeaveClass): Promise<Reply<Paged<LeaveRow>>> =>
  convertReply(ownLeaves(leaveclass, NEWEST, NOT_REVOKED), ({ rows, total }) => ({
    total,
    rows: rowsIn(rows)
      .filter((leave) => leave.memcode === memcode)
      .map(getItemData),
  }))
