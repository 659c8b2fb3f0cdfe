import { empty, isRecord, toText } from '@/lib/utils'

export interface StateLine {
  msg: string
  color: string
}

export const APPROVED: StateLine = { msg: '申请已经通过，可正常登录', color: 'green' }

const STATE_LINES = new Map([
  ['1', APPROVED],
  ['0', { msg: '申请已被拒绝', color: '#ff5733' }],
  ['-1', { msg: '申请正在审核中，请等待短信通知', color: '#ff5733' }],
])

/** Why a number can't be used for an application; undefined if it can. */
export function stateLineOf(application: unknown): StateLine | undefined {
  if (!isRecord(application) || !empty(application.delete_time)) return undefined
  return STATE_LINES.get(toText(application.status))
}
