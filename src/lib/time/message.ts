/*
 * Puts a moment into Chinese words, as a part of the day or as an arrival time. The arrival time
 * goes by local calendar days, not spans of 24 hours, and the first case that fits wins: today,
 * yesterday, the week from Monday, this year, older. Times of today are then split by the minutes
 * passed.
 */
import { empty, toText } from '../utils'
import { date } from './date'
import { addDays, weekStart } from './days'
import { format } from './duration'
import { getDate, getDateInfo, getDateTime, isstamp } from './moment'

const DAY_PARTS: [hourBelow: number, word: string][] = [
  [6, '凌晨'],
  [9, '早上'],
  [12, '上午'],
  [14, '中午'],
  [17, '下午'],
  [19, '傍晚'],
  [22, '晚上'],
  [24, '夜里'],
]

/** The name of the part of the day, such as morning. */
export function getTimeSplit(time?: unknown): string {
  const { hour } = getDateInfo(time)
  return DAY_PARTS.find(([below]) => hour < below)?.[1] ?? ''
}

const JUST_NOW = 5 * 60_000
const MINUTES_AGO = 10 * 60_000

function writeToday(stamp: number): string {
  const passed = getDateTime() - stamp
  if (passed < JUST_NOW) return '刚刚'
  // After seven and a half minutes, the pattern gives "07分钟前", and stripping the zero leaves
  // "7分钟前".
  return passed < MINUTES_AGO ? format(passed, 'mm分钟前', true, true) : date('hh:ii', new Date(stamp))
}

/** Formats when a message arrived, as short as possible. `word` replaces "昨天" and "星期". */
export function getMessageTime(stamp: unknown, word = '', secondsAllowed = true): string {
  const time = isstamp(stamp, secondsAllowed)
  if (!time) return ''
  const moment = new Date(time)
  const today = addDays(getDate(), 0)
  const monday = weekStart(today)
  if (moment >= today && moment < addDays(today, 1)) return writeToday(time)
  // This must come before the week: on a Wednesday, Tuesday is in the week too, but reads "昨天".
  if (moment > addDays(today, -1) && moment < today) {
    return `${empty(word) ? '昨天' : toText(word)} ${date('hh:ii', moment)}`
  }
  if (moment >= monday && moment < addDays(monday, 7)) {
    return (empty(word) ? '星期' : toText(word)) + date('ww hh:ii', moment)
  }
  const sameYear = moment.getFullYear() === today.getFullYear()
  return date(sameYear ? 'mm月dd日 hh:ii' : 'yy年mm月dd日 hh:ii', moment)
}
