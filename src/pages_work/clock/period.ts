import { date, getDays, getMonth, getUnix, getWeek, strtotime } from '@/lib/time'

export const PERIOD = { day: 0, week: 1, month: 2 }

export const typeList = [
  { value: PERIOD.day, text: '日' },
  { value: PERIOD.week, text: '周' },
  { value: PERIOD.month, text: '月' },
]

/** What the statistics show. Day, week and month are remembered separately. */
export interface Span {
  typeIndex: number
  currentDay: string
  curWeekStart: string
  curMonth: string
}

export function spanOfToday(): Span {
  return {
    typeIndex: PERIOD.day,
    currentDay: date('yy-mm-dd'),
    curWeekStart: getWeek()[0],
    curMonth: date('yy-mm'),
  }
}

export function datesOf({ typeIndex, currentDay, curWeekStart, curMonth }: Span): string[] {
  if (typeIndex === PERIOD.day) return [currentDay]
  return typeIndex === PERIOD.week ? getWeek(curWeekStart) : getMonth(`${curMonth}-01`)
}

/** The time fields of the queries: `clocktime` for rules and working days, the other two for punches. */
export function encode(span: Span): { clocktime: number | string; starttime: number; endtime: number } {
  const dates = datesOf(span)
  const starttime = getUnix(dates[0])
  const [lastStart, endtime] = getDays(dates[dates.length - 1], true)
  const range = `${starttime}#${span.typeIndex === PERIOD.week ? lastStart : endtime}`
  return { clocktime: span.typeIndex === PERIOD.day ? starttime : range, starttime, endtime }
}

export function moved(span: Span, step: '-1' | '+1'): Span {
  if (span.typeIndex === PERIOD.week)
    return { ...span, curWeekStart: date('yy-mm-dd', strtotime(`${step} week`, span.curWeekStart)) }
  return { ...span, curMonth: date('yy-mm', strtotime(`${step} month`, `${span.curMonth}-01`)) }
}

/** The parts of the title, between which it may wrap. */
export function dateTitle(span: Span): string[] {
  if (span.typeIndex === PERIOD.month) return [span.curMonth]
  const week = datesOf(span)
  return [`${date('yy年mm月dd日', week[0])}-`, date('mm月dd日', week[6])]
}

export const hasNext = (span: Span) => span.typeIndex === PERIOD.week || span.curMonth < date('yy-mm')
