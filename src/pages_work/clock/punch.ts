import { ALREADY_PUNCHED, timeToMinutes, type PunchRecord } from '@/common/clock-in'
import { confirm } from '@/common/dialogs'
import { canSend, sending } from '@/common/sending'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { date } from '@/lib/time'
import { toast } from '@/lib/uniapi'

/** Whether the phone is at one of the rule's places. */
export type CheckType = 'in' | 'out'

/**
 * The question and its explanation. Somebody who returns from leave at noon might take "17:00" for the time of arrival.
 */
export function punchQuestion(
  checkType: CheckType,
  clocktext: string,
  time: string,
  now = date('hh:ii'),
): [question: string, slot?: string] {
  if (checkType === 'out') return ['外勤打卡?']
  const isEarly = timeToMinutes(time) > timeToMinutes(now)
  return isEarly ? ['未到打卡时间，是否提前打卡?', `${clocktext} ${time}`] : ['确认打卡']
}

/** Asks, sends the punch and shows the result. `clocktext` is "上班" or "下班". Returns whether the punch is stored. */
export async function sendPunch(
  page: Parameters<typeof canSend>[0],
  checkType: CheckType,
  record: PunchRecord,
  clocktext: string,
): Promise<boolean> {
  const question = punchQuestion(checkType, clocktext, record.clockinfo)
  if (!canSend(page) || !(await confirm(...question))) return false
  const operation = checkType === 'out' ? api.clockinfoOutAdd : api.clockinfoAdd
  const reply = await sending(page, () => operation(record), { stays: true })
  toast(reply?.msg)
  return Boolean(reply && (succeeded(reply) || reply.msg === ALREADY_PUNCHED))
}
