// Changes a time of a working period. Both editors change the list itself, and show messages with `say`.
import { timeToMinutes, type Period } from '@/common/clock-in'

export type TimeField = keyof Period
export interface TimeChange {
  index: number
  field: TimeField
  time: string
}
type Say = (text: string) => void
/** Why a change isn't possible; undefined if it is. */
type Refusal = string | undefined

const OUT_OF_ORDER = '下班时间必须晚于上班时间!'
const REACHES_NEXT = '下班时间需小于下一时段开始时间!'

function minutesToTime(minutes: number): string {
  return [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

const shifted = (time = '', minutes: number) => minutesToTime(timeToMinutes(time) + minutes)
/** Whether a time is before another. False if either is missing. */
const isBefore = (a?: string, b?: string) => timeToMinutes(a) < timeToMinutes(b)
const reaches = (a?: string, b?: string) => timeToMinutes(a) >= timeToMinutes(b)

/** The start and the end of a period, each with the window for clocking in. */
const halvesOf = ({ ontime, onstart, onend, downtime, downstart, downend }: Period) => [
  { name: '上班时间', time: ontime, start: onstart, end: onend },
  { name: '下班时间', time: downtime, start: downstart, end: downend },
]

const isOutside = ({ time, start, end }: ReturnType<typeof halvesOf>[number]) =>
  isBefore(time, start) || isBefore(end, time)

/** Names the times at which nobody can clock in; '' if there are none. */
export function outsideText(times: Period[]): string {
  const outside = times.flatMap(halvesOf).filter(isOutside)
  return outside.length ? `${outside.map(({ name, time }) => name + time).join('、')}不在可打卡时间内` : ''
}

function endBefore(previous: Period | undefined, time?: string) {
  if (previous && reaches(previous.downend, time)) previous.downend = shifted(time, -1)
}

function startAfter(next: Period | undefined, time?: string) {
  if (next && reaches(time, next.onstart)) next.onstart = shifted(time, 1)
}

function checkOwnTimes(period: Period, say: Say): Refusal {
  if (reaches(period.ontime, period.downtime)) return OUT_OF_ORDER
  if (halvesOf(period).some(isOutside)) say('请调整当前时间的打卡范围!')
}

function followPrevious({ ontime }: Period, previous?: Period): Refusal {
  if (reaches(previous?.downtime, ontime)) return '上班时间需大于上一时段下班时间!'
  endBefore(previous, ontime)
}

function precedeNext({ downtime }: Period, next?: Period): Refusal {
  if (reaches(downtime, next?.ontime)) return REACHES_NEXT
  startAfter(next, downtime)
}

/** Checks only the window that was changed: after a shift was moved, the other one may still have to follow. */
function fitWindow(field: TimeField, period: Period, previous?: Period, next?: Period): Refusal {
  const half = halvesOf(period)[field.startsWith('on') ? 0 : 1]
  if (isOutside(half)) return '时间范围未包含工作时间!'
  if (reaches(half.start, half.end)) return '结束时间必须大于开始时间!'
  endBefore(previous, period.onstart)
  const refusal = precedeNext(period, next)
  if (refusal) return refusal
  if (reaches(period.downend, next?.ontime)) return '可打卡时间不可与下一时段重叠!'
  startAfter(next, period.downend)
}

function settle(times: Period[], index: number, period: Period, refusal: Refusal, say: Say) {
  if (refusal) return say(refusal)
  if (reaches(period.ontime, period.downstart)) period.downstart = shifted(period.ontime, 1)
  if (reaches(period.onend, period.downtime)) period.onend = shifted(period.downtime, -1)
  times[index] = period
}

/** Changes the start or end of a period, for the page that doesn't show windows. */
export function changeWorkTime(times: Period[], { index, field, time }: TimeChange, say: Say): void {
  const period = { ...times[index], [field]: time }
  if (!period.ontime || !period.downtime) return void (times[index] = period)
  const refusal =
    checkOwnTimes(period, say) ??
    (field === 'ontime' ? followPrevious(period, times[index - 1]) : precedeNext(period, times[index + 1]))
  settle(times, index, period, refusal, say)
}

/** Changes any of a period's six times, for the page with windows. */
export function changeAnyTime(times: Period[], { index, field, time }: TimeChange, say: Say): void {
  const period = { ...times[index], [field]: time }
  const [previous, next] = [times[index - 1], times[index + 1]]
  const refusal =
    field === 'ontime' || field === 'downtime'
      ? (checkOwnTimes(period, say) ?? followPrevious(period, previous) ?? precedeNext(period, next))
      : fitWindow(field, period, previous, next)
  settle(times, index, period, refusal, say)
}

export const lacksWindows = (times: Period[]) => times.some(({ onstart }) => !onstart)
