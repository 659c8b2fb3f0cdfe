/** Changes a leave based on its newest version, since other guardians and teachers may have edited it, too. */
import { NEWEST } from '@/common/arrival'
import { sameId } from '@/common/list'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import { succeeded, type Paged, type Reply } from '@/lib/http'
import type { Row } from '@/lib/utils'
import { state } from '@/store'
import { getItemData, STATUS, type LeaveClass, type LeaveRecord, type LeaveRow } from './record'

const OPEN_OR_APPROVED = [STATUS.pending, STATUS.running, STATUS.approved].join()
/** How many leaves to load. Head teachers' own lists also include those they have applied for. */
const MOST = 100

export function ownLeaves(leaveclass: LeaveClass): Promise<Reply<Paged<LeaveRecord>>> {
  return api.leaveIndex({
    ...NEWEST,
    limit: MOST,
    flag: 'leave',
    leaveclass,
    status: OPEN_OR_APPROVED,
    memcode: state.vuex_user.userInfo?.uniquecode,
    cachetime: 0,
  })
}

/** Returns the fields to change in the newest version, or the message if that isn't possible. */
export type FieldsOf = (newest: LeaveRow) => Row | string

/** Reads the leave again, and sends the fields that `fieldsOf` returns for it. */
export async function changeNewest(
  leave: LeaveRow,
  fieldsOf: FieldsOf,
  send: (fields: Row) => Promise<Reply<LeaveRecord>>,
): Promise<Reply<LeaveRecord>> {
  const { data, ...reply } = await ownLeaves(leave.leaveclass)
  if (!succeeded(reply)) return reply
  const record = rowsIn(data?.rows).find(({ id }) => sameId(id, leave.id))
  const fields = fieldsOf(record ? getItemData(record) : leave)
  return typeof fields === 'string' ? { msg: fields } : send(fields)
}

/** Whether a field belongs to a duration, whose parts only make sense together with the unit. */
const isLength = (name: string) => /^(unitday|duration)/.test(name)

/** The form's values, with the user's changes applied to the newest version. */
export function mergedForm<Form extends Row>(newest: Form, opened: Form, edited: Form): Form {
  const isChanged = (name: string) => JSON.stringify(edited[name]) !== JSON.stringify(opened[name])
  const names = Object.keys(edited)
  const hasNewLength = names.some((name) => isLength(name) && isChanged(name))
  const own = names.filter((name) => (isLength(name) ? hasNewLength : isChanged(name)))
  return { ...newest, ...Object.fromEntries(own.map((name) => [name, edited[name]])) }
}
