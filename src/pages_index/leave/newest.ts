/** Changes of a leave are made to its newest record: other guardians, teachers and phones edit it, too. */
import { NEWEST } from '@/common/arrival'
import { sameId } from '@/common/list'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import { succeeded, type Paged, type Reply } from '@/lib/http'
import type { Row } from '@/lib/utils'
import { state } from '@/store'
import { getItemData, STATUS, type LeaveClass, type LeaveRecord, type LeaveRow } from './record'

const OPEN_OR_APPROVED = [STATUS.pending, STATUS.running, STATUS.approved].join()
/** A head teacher's own leaves include those that she asked for. */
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

/** What a change sends for the newest record, or why it can't. */
export type FieldsOf = (newest: LeaveRow) => Row | string

/** Reads the leave again, and sends the change that `fieldsOf` makes of it. */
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

/** The wheels are read in the unit beside them. */
const isLength = (name: string) => /^(unitday|duration)/.test(name)

/** The fields that were changed since the form was opened, over those of the newest record. */
export function mergedForm<Form extends Row>(newest: Form, opened: Form, edited: Form): Form {
  const isChanged = (name: string) => JSON.stringify(edited[name]) !== JSON.stringify(opened[name])
  const names = Object.keys(edited)
  const hasNewLength = names.some((name) => isLength(name) && isChanged(name))
  const own = names.filter((name) => (isLength(name) ? hasNewLength : isChanged(name)))
  return { ...newest, ...Object.fromEntries(own.map((name) => [name, edited[name]])) }
}
