import { lunarConverter, type DayRecord } from '@/lib/lunar'
import { getDate, isdate, isdatestr } from '@/lib/time'
import { empty } from '@/lib/utils'

/** A mark that the page sets on a day. */
interface Mark {
  /** Shown in the second line. */
  title?: string | number
  info?: unknown
  [field: string]: unknown
}
/** Marks by date, such as "2024-03-05". */
type Marks = Record<string, Mark>

export interface DayCell extends DayRecord {
  /** The second line of the cell. */
  dayLunar: string
  sign?: Mark
}

export const HOLIDAYS = ['元旦', '春节', '清明节', '劳动节', '端午节', '中秋节', '国庆节']

/** Parses a date in any of the accepted forms; undefined if it isn't one. */
export function readDay(value: unknown): Date | undefined {
  return isdate(value) || isdatestr(value) ? getDate(value) : undefined
}

const keyOf = (day: DayRecord | Date) => lunarConverter.formatDate(day, '-')

function withMark(marks: Marks, date: string, change: (old: Mark) => Mark): Marks {
  const day = readDay(date)
  if (!day) return marks
  const { [keyOf(day)]: old = {}, ...others } = marks
  const mark = change(old)
  return empty(mark) ? others : { ...others, [keyOf(day)]: mark }
}

/** Adds a mark to a day. A text is used as its title; an empty mark changes nothing. */
export function addMark(marks: Marks, date: string, mark: unknown): Marks {
  if (empty(mark)) return marks
  return withMark(marks, date, (old) => ({
    ...old,
    ...(typeof mark === 'object' ? mark : { title: String(mark) }),
  }))
}

/** Removes a day's mark, or only one part of it. */
export function removeMark(marks: Marks, date: string, part?: 'title' | 'info'): Marks {
  return withMark(marks, date, (old) => (part ? { ...old, [part]: undefined } : {}))
}

/** Merges marks by date. An empty one removes the day's mark. */
export function changeMarks(marks: Marks, changes: Record<string, unknown>): Marks {
  return Object.entries(changes).reduce(
    (all, [date, mark]) => (empty(mark) ? removeMark(all, date) : addMark(all, date, mark)),
    marks,
  )
}

/** The name to show for a day. Public holidays take precedence over solar terms and other festivals. */
function nameOf({ isToday, festival, lunarFestival, Term, lDay, IMonthCn, IDayCn }: DayRecord): string {
  if (isToday) return '今天'
  const holiday = [lunarFestival, festival].find((name) => name && HOLIDAYS.includes(name))
  return holiday ?? Term ?? lunarFestival ?? festival ?? (lDay === 1 ? IMonthCn : IDayCn)
}

/** A day's record with its text and mark. */
export function dress(record: DayRecord, marks: Marks, showLunar: boolean): DayCell {
  const sign = marks[keyOf(record)]
  const text = showLunar ? nameOf(record) : ' '
  return { ...record, sign, dayLunar: String(sign?.title || text) }
}
