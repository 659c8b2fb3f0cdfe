/** The texts on the card of a leave. */
import { minuteText } from '@/common/times'
import { date } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { getTimetxt } from './duration'
import { hasExtension, STATUS, type Entry, type LeaveRow } from './record'

/** Whose list the card is in. The value is also sent as `flag` when the list is loaded. */
export type View = 'leave' | 'approver' | 'ccer'

interface Look {
  text: string
  color: string
}

const RED = '#FF5733'
const GREY = '#ccc'
const GREEN = '#43CF7C'

const REFUSED = { text: '审批拒绝', color: RED }
const PENDING = { text: '待审批', color: GREY }
const AGREED = { text: '审批通过', color: GREEN }

// The texts for each status, starting at -1.
const STATUSES = [
  REFUSED,
  PENDING,
  { text: '审批中', color: '#5784F7' },
  AGREED,
  { text: '撤回申请', color: '#f8ac59' },
  { text: '已销假', color: '#1ab394' },
]
const APPROVER_RESULTS = [REFUSED, PENDING, AGREED]
const READER_RESULTS = [undefined, { text: '待确认', color: GREY }, { text: '确认', color: GREEN }]
const GATE_RESULTS = [
  { text: '拒绝放行', color: RED },
  { text: '待放行', color: GREY },
  { text: '允许放行', color: GREEN },
]

export const GATE = '门卫'
export const SAFETY_ADVICE = '远离水源，防火防电防毒，注意交通安全'

const lookUp = (looks: (Look | undefined)[], value: number, part: keyof Look) =>
  looks[value + 1]?.[part] ?? ''

export const getStatus = (status: number, part: keyof Look): string => lookUp(STATUSES, status, part)

export const getItemResult = ({ result = 0 }: Entry, part: keyof Look): string =>
  lookUp(APPROVER_RESULTS, result, part)

export const getSendResult = ({ name, result = 0 }: Entry, part: keyof Look): string =>
  lookUp(name.startsWith(GATE) ? GATE_RESULTS : READER_RESULTS, result, part)

/** When the leave was ended or revoked; otherwise when it was submitted. */
export function headTime(row: LeaveRow): string {
  const statuses = [row.status, row.status2]
  if (statuses.includes(STATUS.revoked)) return minuteText(row.back_time)
  if (!statuses.includes(STATUS.ended)) return minuteText(row.create_time)
  return minuteText([row.back_time, row.end_time2, row.end_time].find((time) => !empty(time)))
}

export function tagsOf(row: LeaveRow, view: View): Look[] {
  const is = (status: number) => row.status === status || (view === 'leave' && row.levelstatus === status)
  const tags = [
    { text: '续假', color: RED, shown: row.status === STATUS.approved && hasExtension(row) },
    { text: '销假', color: GREEN, shown: is(STATUS.ended) && row.endtime >= 0 },
    { text: '撤回', color: RED, shown: is(STATUS.revoked) },
    { text: '超假', color: RED, shown: row.endtime < 0 },
  ]
  return tags.filter(({ shown }) => shown)
}

/** Whether the person has left through the gate. */
export const hasLeft = ({ ccer }: LeaveRow): boolean =>
  ccer.some(({ name, result }) => name.startsWith(GATE) && result === 1)

/** What a question is about: the person and the time. At the gate, it warns about leaves that are for a later day. */
export function aboutLeave(row: LeaveRow, atGate = false): string {
  const isExtension = hasExtension(row) && row.status2 !== STATUS.refused && !atGate
  const length = getTimetxt(isExtension ? row.durationtext2 : row.durationtext)
  const start = minuteText(row.start_time)
  const isLater = start.split(' ')[0] > date('yy-mm-dd')
  const text = `${row.name} ${isExtension ? '续假' : '请假'}${length}`
  return atGate && isLater ? `${text}\n不是今天，${start} 开始` : text
}

/** What is applied for, by name: what an approver decides about. */
export function termsOf(row: LeaveRow) {
  const { annex, durationtext, durationnotext, durationtext2, durationno2text } = row
  const lessons = [lessonsText('请假', row.num, row.teach), lessonsText('续假', row.num2, row.teach2)]
  return {
    请假类型: row.leavetypetext,
    开始时间: minuteText(row.start_time),
    请假时长: [durationtext, durationnotext, durationtext2, durationno2text].filter(Boolean).join('、'),
    请假原因: [row.reason, row.reason2].filter(Boolean).join('、'),
    请假地点: row.location,
    调课详情: lessons.filter(Boolean).join('、'),
    附件: annex.length ? `${annex.length}个` : '',
  }
}

/** The facts on which a decision is based, by name. A leave that is no longer in the list counts as changed. */
export function factsOf(row?: LeaveRow) {
  if (!row) return { 请假状态: '' }
  return { 请假状态: `${row.status} ${row.status2}`, ...termsOf(row), 放行情况: hasLeft(row) ? 1 : 0 }
}

export const departmentText = ({ shortname, departpidname, departname }: LeaveRow): string =>
  shortname || [departpidname, departname].join('')

/** How many lessons are replaced and by whom; '' unless both are known. */
export function lessonsText(kind: '请假' | '续假', num?: Loose, teach?: string): string {
  return empty(num) || empty(teach) ? '' : `${kind}期间有${num}节课，已调给 ${teach}老师`
}
