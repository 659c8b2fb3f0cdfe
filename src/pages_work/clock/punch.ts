import { ALREADY_PUNCHED, timeToMinutes, type PunchRecord } from '@/common/clock'
import { confirm } from '@/common/dialogs'
import { canSend, sending } from '@/common/sending'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { date } from '@/lib/time'
import { toast } from '@/lib/uniapi'

/** At one of the rule's places, or out of range. */
export type CheckType = 'in' | 'out'

export function punchQuestion(checkType: CheckType, time: string, now = date('hh:ii')): string {
  if (checkType === 'out') return '外勤打卡?'
  return timeToMinutes(time) > timeToMinutes(now) ? '未到打卡时间，是否提前打卡?' : '确认打卡'
}

/** Asks, sends and shows the answer. True when the service has the punch, also from a try whose reply was lost. */
export async function sendPunch(
  page: Parameters<typeof canSend>[0],
  checkType: CheckType,
  record: PunchRecord,
): Promise<boolean> {
  if (!canSend(page) || !(await confirm(punchQuestion(checkType, record.clockinfo)))) return false
  const operation = checkType === 'out' ? api.clockinfoOutAdd : api.clockinfoAdd
  const reply = await sending(page, () => operation(record), { stays: true })
  toast(reply?.msg)
  return Boolean(reply && (succeeded(reply) || reply.msg === ALREADY_PUNCHED))
}
