import { textOf, type Choice } from '@/common/choices'
import { split } from '@/lib/text'
import { getDate, getDateTime } from '@/lib/time'
import type { Loose } from '@/store'

/** A day of a timetable. `numth` is 1 for Monday; `numtext` contains "subject,member" for each period, joined by "|". */
type TimetableDay = { numth: Loose; numtext?: string }

export type Timetable = {
  type: Loose
  gradeid: Loose
  nums: Loose
  /** The time of each period, such as "8:00-8:45", joined by "|". */
  timelist?: string
  items?: TimetableDay[] | Record<string, TimetableDay>
}

export type Lesson = { text: string; memid: string; time1: string; time2: string }

export const daysOf = (timetable?: Timetable): TimetableDay[] => Object.values(timetable?.items ?? [])

/** The lessons of a day, without free periods. `day` is in the format "yy-mm-dd". */
export function getTimeList(timetable: Timetable | undefined, day: string, subjects: Choice[]): Lesson[] {
  const week = getDate(day).getDay() || 7
  const periods =
    daysOf(timetable)
      .find(({ numth }) => Number(numth) === week)
      ?.numtext?.split('|') ?? []
  const times = timetable?.timelist?.split('|') ?? []
  return periods.slice(0, Number(timetable?.nums)).flatMap((period, index) => {
    const [subjectid, memid, ...rest] = period.split(',')
    const [time1, time2] = split(times[index], '-')
    const text = textOf(subjects, subjectid)
    return text && memid !== undefined && !rest.length && time2 ? [{ text, memid, time1, time2 }] : []
  })
}

export const lessonTimes = (day: string, { time1, time2 }: Lesson) => ({
  starttime: getDateTime(`${day} ${time1}`),
  endtime: getDateTime(`${day} ${time2}`),
})
