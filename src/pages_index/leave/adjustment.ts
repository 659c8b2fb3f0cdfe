/** Changes the times of a leave or, if it has one, of its extension. */
import type { Row } from '@/lib/utils'
import type { Loose } from '@/store'
import { BAD_UNCOUNTED, isSet, isWellFormed } from './duration'
import { hasExtension, withoutEmpty, type LeaveRecord, type LeaveRow } from './record'

export const storedUncounted = (row: LeaveRow): Loose =>
  (hasExtension(row) ? row.durationno2 : row.durationno) ?? ''

/** The request's fields, or the message if they aren't valid. Wheels at 0 remove the part that doesn't count. */
export function adjustment(row: LeaveRow, start_time: string, positions: number[]): Row | string {
  const durationno = isSet(positions) ? positions.join('.') : ''
  if (isSet(positions) && !isWellFormed(durationno)) return BAD_UNCOUNTED
  const stage = hasExtension(row) ? { start_time: '', approver2: row.approver2 } : { start_time }
  return { id: row.id, durationno, ...stage }
}

/** The fields of the reply to copy to the row. */
export function adjustedFields(row: LeaveRow, reply: LeaveRecord): LeaveRecord {
  const { start_time, end_time, end_time2, back_time } = reply
  return hasExtension(row)
    ? { durationno2: reply.durationno2 ?? 0, ...withoutEmpty({ end_time2, back_time }) }
    : { durationno: reply.durationno ?? 0, ...withoutEmpty({ start_time, end_time, back_time }) }
}
