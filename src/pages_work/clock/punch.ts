import { ALREADY_PUNCHED, timeToMinutes, type PunchRecord } from '@/common/clock'
import { confirm } from '@/common/dialogs'
import { canSend, sending } from '@/common/sending'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { date } from '@/lib/time'
import { toast } from '@/lib/uniapi'

/** At one of the rule's places, or out of range. */
export type CheckType = 'in' | 'out'

/** The question and its explanation. At noon "17:00" reads as an arrival to whoever comes back from leave. */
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

/** Asks, sends and shows the answer; `clocktext` is "上班" or "下班". True when the service has the punch, also from a try whose reply was lost. */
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
