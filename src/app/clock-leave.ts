import { ON_DUTY, type Slot } from '@/common/clock-in'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import type { Paged } from '@/lib/http'
import { date, getUnix } from '@/lib/time'
import { state, type Loose } from '@/store'

/** The fields of a leave that matter here. Those ending in 2 belong to its extension. */
interface Leave {
  memcode?: string
  status?: Loose
  start_time?: Loose
  end_time?: Loose
  status2?: Loose
  end_time2?: Loose
}

/** The types that count for staff: leaves and business trips. */
const STAFF_LEAVES = [2, 3]
const APPROVED = 2
/** While an extension is being decided, the leave is listed as open, even though it was approved. */
const OPEN_OR_APPROVED = '0,1,2'

/** Whether the leave covers the time to clock in or out. */
function isAway(leave: Leave, clocktype: number, time: number): boolean {
  if (Number(leave.status) !== APPROVED) return false
  const isExtended = Number(leave.status2) === APPROVED
  const start = Number(leave.start_time)
  const end = Number((isExtended && leave.end_time2) || leave.end_time)
  return clocktype === ON_DUTY ? start <= time && time < end : start < time && time <= end
}

/** Whether the signed-in member is on leave at this time today. */
export async function isOnLeave({ clocktype, time }: Slot): Promise<boolean> {
  const memcode = state.vuex_user.userInfo?.uniquecode
  const query = { page: 1, limit: 10, refresh: 1, flag: 'leave', status: OPEN_OR_APPROVED, memcode }
  const replies = await Promise.all(
    STAFF_LEAVES.map((leaveclass) => api.leaveIndex<Paged<Leave>>({ ...query, leaveclass })),
  )
  const moment = getUnix(`${date('yy-mm-dd')} ${time}`)
  return replies
    .flatMap(({ data }) => rowsIn(data?.rows))
    .some((leave) => leave.memcode === memcode && isAway(leave, clocktype, moment))
}
