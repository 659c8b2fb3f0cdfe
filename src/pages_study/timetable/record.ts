// A timetable as it is stored, and as a table of periods.
import { textOf } from '@/common/choices'
import { sameId } from '@/common/list'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'

export const CLASS_TIMETABLE = 1
export const GRADE_TIMETABLE = 2

/** A day of a timetable. Unknown fields are kept and sent back. */
export type DayItem = {
  /** The day's number, from 1. */
  numth?: Loose
  /** "subject,teacher" for each period, joined by "|". */
  numtext?: string
  memid?: Loose
}

export type TimetableReply = {
  id?: Loose
  type?: Loose
  title?: string
  classid?: Loose
  classname?: string
  gradeid?: Loose
  gradename?: string
  starttime?: Loose
  /** The number of days. */
  total?: Loose
  /** The number of periods in a day. */
  nums?: Loose
  /** The times of the periods, such as "8:00-8:45|9:00-9:45". */
  timelist?: string
  /** The publisher's id. */
  memid?: Loose
  memname?: string
  /** 1 if colleagues can fill it in. */
  status?: Loose | boolean
  items?: DayItem[] | Record<string, DayItem>
}

export type Timetable = TimetableReply & { items: DayItem[]; alltitle?: string }

export type Cell = { subjectid?: string; memid?: string }

/** A period, given by the day's position from 0 and the period's number from 1. */
export type Place = [day: number, period: number]

export type Named = { value: Loose; text: string }

/**
 * The purposes of the settings page: the operation, the event that passes a record to it, and the event for its result.
 */
export const ACTS = {
  add: { operation: 'timetableAdd', given: undefined, saved: 'addTimetable' },
  copy: { operation: 'timetableCopy', given: 'copyTimetableData', saved: 'copyTimetable' },
  update: { operation: 'timetableUpdate', given: 'updateTimetableData', saved: 'updateTimetable' },
} as const

export type Act = keyof typeof ACTS

const TITLE_WORDS = ['课程表', '课程', '课表', '班级', '年级']

export const weekday = (day: number): string => '一二三四五六日'[day % 7]

export const periodName = ([day, period]: Place): string =>
  `${day < 7 ? '' : '第二周'}星期${weekday(day)}第${period}节`

export const isOpen = (record?: TimetableReply): boolean => Number(record?.status) === 1

function displayTitle(record: TimetableReply, classes: Named[], grades: Named[]): string {
  const title = TITLE_WORDS.reduce((text, word) => text.replaceAll(word, ''), toText(record.title))
  const isClass = sameId(record.type, CLASS_TIMETABLE)
  if (empty(isClass ? record.classid : record.gradeid)) return title
  const owner = isClass
    ? record.classname || textOf(classes, record.classid) || '班级'
    : record.gradename || textOf(grades, record.gradeid) || '年级'
  return `【${owner}】${title}课程表`
}

export function getDataitem(record: TimetableReply, classes: Named[], grades: Named[]): Timetable {
  const items = Object.values(record.items ?? [])
  return empty(record.type)
    ? { ...record, items }
    : { ...record, items, alltitle: displayTitle(record, classes, grades) }
}

const times = <Value>(count: Loose | undefined, make: (index: number) => Value) =>
  Array.from({ length: parseInt(toText(count)) || 0 }, (_, index) => make(index))

export function getDataArr(numtext: string | undefined, nums?: Loose): Cell[] {
  const parts = split(numtext, '|')
  return times(nums, (index) => {
    const fields = split(parts[index])
    return fields.length === 2 ? { subjectid: fields[0], memid: fields[1] } : {}
  })
}

function getDatainfo(cells: Cell[]): string {
  const parts = cells.map(({ subjectid, memid }) => (subjectid && memid ? `${subjectid},${memid}` : ''))
  return parts.some(Boolean) ? parts.join('|') : ''
}

/** The periods of each day. */
export const gridOf = ({ total, nums, items }: Timetable): Cell[][] =>
  times(total, (day) => getDataArr(items.find(({ numth }) => sameId(numth, day + 1))?.numtext, nums))

/** The start and end of each period; empty if an entry isn't valid. */
export const periodsOf = ({ timelist }: Timetable): string[][] =>
  split(timelist, '|')
    .map((entry) => entry.split('-'))
    .map((ends) => (ends.length === 2 ? ends : []))

export const isAt = ([day, period]: Place, other: Place): boolean => day === other[0] && period === other[1]

/**
 * The days to save, with `cell` in the given periods, which `memid` has filled in. Days beyond the last one are kept.
 */
export function savedItems(record: Timetable, places: Place[], cell: Cell, memid?: Loose): DayItem[] {
  const days = gridOf(record).map((cells, day) => {
    const edited = cells.map((old, index) =>
      places.some((place) => isAt(place, [day, index + 1])) ? cell : old,
    )
    return { ...record.items[day], numth: day + 1, memid, numtext: getDatainfo(edited) }
  })
  return [...days, ...record.items.slice(days.length)]
}
