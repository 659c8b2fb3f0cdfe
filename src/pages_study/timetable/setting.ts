// The form for a timetable's settings: its times, and the record to send.
import { timeToMinutes } from '@/common/clock-in'
import { sameId } from '@/common/list'
import { timeText } from '@/common/times'
import { split } from '@/lib/text'
import { addZero, date, getUnix } from '@/lib/time'
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'
import type { ClassChoice } from './choices'
import { CLASS_TIMETABLE, type Named, type TimetableReply } from './record'

/** The form. `starttime` is a day, such as "2026-03-05". */
type Form = Omit<TimetableReply, 'starttime' | 'timelist'> & {
  type: Loose
  starttime: string
  total: number
  nums: number
  timelist: string[]
}

const USUAL_TIMES = [
  '8:00-8:45',
  '9:00-9:45',
  '10:00-10:45',
  '11:00-11:45',
  '14:00-14:45',
  '15:00-15:45',
  '16:00-16:45',
]
const WEEK = 7

/** A list of this many times. Missing ones are replaced by the usual time of the period. */
export const initList = (times: string[], count: number): string[] =>
  Array.from({ length: count }, (_, index) => times[index] || USUAL_TIMES[index] || '')

export function newForm(): Form {
  return {
    id: '',
    type: CLASS_TIMETABLE,
    classid: '',
    gradeid: '',
    title: '',
    starttime: date('yy-mm-dd'),
    total: WEEK,
    nums: USUAL_TIMES.length,
    timelist: [...USUAL_TIMES],
    memid: '',
    status: false,
  }
}

export function formOf(record: TimetableReply): Form {
  const nums = parseInt(toText(record.nums)) || USUAL_TIMES.length
  const total = parseInt(toText(record.total)) || WEEK
  const timelist = initList(split(record.timelist, '|'), nums)
  const type = Number(record.type) || CLASS_TIMETABLE
  return { ...record, type, starttime: timeText(record.starttime), total, nums, timelist }
}

export const getTimeText = (time = ''): string =>
  time
    .replaceAll('：', ':')
    .replaceAll('——', '-')
    .replace(/\d+/g, (number) => number.padStart(2, '0'))

/** In minutes. */
const BREAK = 15
const LAST_MINUTE = 24 * 60 - 1

const clockText = (minutes: number): string => {
  const time = Math.min(minutes, LAST_MINUTE)
  return [Math.floor(time / 60), time % 60].map(addZero).join(':')
}

/** The start and end of a period, such as "08:00" and "08:45"; empty if the text isn't valid. */
export function endsOf(time?: string): string[] {
  const ends = getTimeText(time).match(/\d\d:\d\d/g) ?? []
  return ends.length === 2 ? ends : []
}

/**
 * The time at which the picker opens for a period: its own or the usual one. If there is none, or if it begins before
 * the end of the previous period, it is placed after that.
 */
export function openingTime(times: string[], index: number): string[] {
  const own = endsOf(times[index]).sort()
  const given = own.length ? own : endsOf(USUAL_TIMES[index])
  if (index < 1) return given
  const before = endsOf(times[index - 1])
  const former = before.length ? before : openingTime(times, index - 1)
  if (given.length && given[0] >= former[1]) return given
  const [start, end] = (given.length ? given : former).map(timeToMinutes)
  const begin = timeToMinutes(former[1]) + BREAK
  return [begin, begin + end - start].map(clockText)
}

/** Adds the class or grade to the form, or returns the message why that isn't possible. */
function withOwner(form: Form, classes: ClassChoice[], grades: Named[]): Form | string {
  const { classid, ...withoutClass } = form
  if (empty(classid) && empty(form.gradeid)) return '未选择班级或年级'
  if (sameId(form.type, CLASS_TIMETABLE)) {
    if (empty(classid)) return '班级未选'
    const chosen = classes.find(({ value }) => sameId(value, classid))
    return chosen ? { ...form, gradeid: chosen.gradeid } : '请完善班级信息'
  }
  if (empty(form.gradeid)) return '年级未选'
  const grade = grades.find(({ value }) => sameId(value, form.gradeid))
  return grade ? { ...withoutClass, gradeid: grade.value, total: WEEK } : '请完善年级信息'
}

/** The record to send, or the message if the form isn't valid. */
export function recordOf(form: Form, classes: ClassChoice[], grades: Named[]): TimetableReply | string {
  const settled = withOwner(form, classes, grades)
  if (typeof settled === 'string') return settled
  if (empty(form.starttime)) return '开始时间不能为空'
  if (form.timelist.filter(Boolean).length !== form.nums) return '课程时间不能为空'
  const reversed = form.timelist.map(endsOf).findIndex(([start, end]) => start >= end)
  if (reversed >= 0) return `第${reversed + 1}节的结束时间要晚于开始时间`
  return {
    ...settled,
    timelist: form.timelist.join('|'),
    starttime: getUnix(form.starttime),
  }
}

/** Whether two timetables have the same name, class or grade, days and times. */
export const isSameHead = (one: TimetableReply, other: TimetableReply): boolean =>
  (['type', 'title', 'gradeid', 'total', 'timelist'] as const).every(
    (name) => toText(one[name]) === toText(other[name]),
  ) &&
  (Number(one.classid) || 0) === (Number(other.classid) || 0) &&
  date('yy-mm-dd', one.starttime) === date('yy-mm-dd', other.starttime)
