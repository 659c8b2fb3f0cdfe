import { ON_DUTY, type Slot } from '@/common/clock'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import type { Paged } from '@/lib/http'
import { date, getUnix } from '@/lib/time'
import { state, type Loose } from '@/store'

/** What the assistant reads of a leave. Fields that end in 2 belong to the extension. */
interface Leave {
  memcode?: string
  status?: Loose
  start_time?: Loose
  end_time?: Loose
  status2?: Loose
  end_time2?: Loose
}

/** Leaves and business trips. */
const STAFF_LEAVES = [2, 3]
const APPROVED = 2
/** While an extension is being decided, its approved leave stands among the open ones. */
const OPEN_OR_APPROVED = '0,1,2'

/** On duty counts until one has to be back, off duty from when one may leave. */
function isAway(leave: Leave, clocktype: number, time: number): boolean {
  if (Number(leave.status) !== APPROVED) return false
  const isExtended = Number(leave.status2) === APPROVED
  const start = Number(leave.start_time)
  const end = Number((isExtended && leave.end_time2) || leave.end_time)
  return clocktype === ON_DUTY ? start <= time && time < end : start < time && time <= end
}

/** Whether the signed-in member has leave for today's slot. */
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
