/** Changes the times of a leave or, if it has one, of its extension. */
import type { Row } from '@/lib/utils'
import { uncountedCode, uncountedFault } from './duration'
import { hasExtension, withoutEmpty, type LeaveRecord, type LeaveRow } from './record'

/** The request's fields, or the message if they aren't valid. Wheels at 0 remove the part that doesn't count. */
export function adjustment(row: LeaveRow, start_time: string, positions: number[]): Row | string {
  const fault = uncountedFault(positions)
  if (fault) return fault
  const stage = hasExtension(row) ? { start_time: '', approver2: row.approver2 } : { start_time }
  return { id: row.id, durationno: uncountedCode(positions), ...stage }
}

/** The fields of the reply to copy to the row. */
export function adjustedFields(row: LeaveRow, reply: LeaveRecord): LeaveRecord {
  const { start_time, end_time, end_time2, back_time } = reply
  return hasExtension(row)
    ? { durationno2: reply.durationno2 ?? 0, ...withoutEmpty({ end_time2, back_time }) }
    : { durationno: reply.durationno ?? 0, ...withoutEmpty({ start_time, end_time, back_time }) }
}
