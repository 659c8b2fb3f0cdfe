import { inAllTabs } from '@/common/newest'
import { mayAddressGrade, mayAddressSchool } from '@/common/rights'
import { api } from '@/lib/api'
import type { Paged, Reply } from '@/lib/http'
import { date, format, getServerUnixTime, getUnix } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'

export type CountDay = {
  id?: Loose
  /** One of the values of `SCOPE`. */
  type: Loose
  classids: string
  gradeids: Loose
  title: string
  endtime: Loose
  /** 1 to count days, 0 to count minutes. */
  timeunit: Loose
  /** The position in the list of reminders. */
  remind: Loose
  info: string
  top: Loose
  memcode?: string
}

export const SCOPE = { classes: 0, grade: 1, school: 2 }

const DAY_SECONDS = 86_400

const DAY_REMINDERS = [
  { value: 0, text: '不提醒', offset: '0 day' },
  { value: 1, text: '1天前', offset: '-1 day' },
  { value: 2, text: '2天前', offset: '-2 day' },
  { value: 3, text: '3天前', offset: '-3 day' },
  { value: 4, text: '1周前', offset: '-1 week' },
]

const TIME_REMINDERS = [
  { value: 0, text: '不提醒', offset: '0 hour' },
  { value: 1, text: '15分钟前', offset: '-15 minute' },
  { value: 2, text: '30分钟前', offset: '-30 minute' },
  { value: 3, text: '1小时前', offset: '-1 hour' },
  { value: 4, text: '1天前', offset: '-1 day' },
]

export const countsDays = ({ timeunit }: CountDay): boolean => Number(timeunit) === 1
export const isPinned = ({ top }: CountDay): boolean => Number(top) === 1
export const remindersOf = (day: CountDay) => (countsDays(day) ? DAY_REMINDERS : TIME_REMINDERS)

/** A member's countdowns from both tabs: whoever changes the end moves it to the other one. */
export const ownDays = (member: { school_id?: Loose; memcode?: string }): Promise<Reply<Paged<CountDay>>> =>
  inAllTabs([1, 2], (flag) => api.getCountday<Paged<CountDay>>({ ...member, flag, refresh: 1 }))

/** The end as text, in the countdown's unit. If there is none, it is now. */
export const endText = (day: CountDay): string =>
  date(countsDays(day) ? 'yy-mm-dd' : 'yy-mm-dd hh:ii', day.endtime || undefined)

/** The end in seconds. When counting days, it is the start of the day, whatever time is stored. */
const endOf = (day: CountDay) => getServerUnixTime(countsDays(day) ? endText(day) : day.endtime)

export function remaining(day: CountDay, now: number) {
  const end = endOf(day)
  const left = Math.max(end - now, 0) || 0
  const reminders = remindersOf(day)
  const { offset } = reminders[Number(day.remind)] ?? reminders[0]
  return {
    left,
    days: Math.floor(left / DAY_SECONDS),
    duration: left ? format(left, 'dd天hh时mm分ss秒') : '0天',
    remindFlag: now > getUnix(offset, end),
  }
}

/** Sorts countdowns: pinned ones first, then by remaining time. */
export function sorted(days: CountDay[], now: number): CountDay[] {
  const left = (day: CountDay) => Math.max(endOf(day) - now, 0)
  return [...days].sort((a, b) => Number(isPinned(b)) - Number(isPinned(a)) || left(a) - left(b))
}

export function getCountDayType({ classids, gradeids }: CountDay): { text: string; color: string } {
  if (!empty(classids)) return { text: '班', color: '#1AB394' }
  return empty(gradeids) ? { text: '校', color: '#ED5565' } : { text: '年', color: '#F8AC59' }
}

/** The scopes that the member can choose, depending on their positions. */
export function getTypeArr(): { value: number; text: string }[] {
  return [
    { value: SCOPE.classes, text: '班级', show: true },
    { value: SCOPE.grade, text: '年级', show: mayAddressGrade() },
    { value: SCOPE.school, text: '全校', show: mayAddressSchool() },
  ].filter(({ show }) => show)
}
