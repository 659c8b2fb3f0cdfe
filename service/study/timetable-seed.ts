import {
  DAY,
  hasPosition,
  list,
  mondayOf,
  named,
  nextId,
  SCHOOL_ID,
  staffOf,
  teachersOf,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { CLASS_TIMETABLE, dayText, GRADE_TIMETABLE } from './timetables.ts'
import type { Timetable } from './timetables.ts'

const SEVENTH_GRADE = 8
const EIGHTH_GRADE = 9
const SUBJECT_IDS: Record<string, string | undefined> = { 语: '1', 数: '2', 英: '3', 体: '7' }

const USUAL_TIMES = '8:00-8:45|9:00-9:45|10:00-10:45|11:00-11:45|14:00-14:45|15:00-15:45|16:00-16:45'
const EARLY_TIMES = '7:50-8:30|8:40-9:20|9:50-10:30|10:40-11:20|13:40-14:20|14:30-15:10'

// A day has a character for each period; a dot is a free one.
const CLASS_WEEK = ['语数英.体..', '数语.英...', '英数语..体.', '语英数....', '数英语.体..', '', '']
const SEVENTH_WEEK = [
  '语数英.语体.',
  '数语英.数..',
  '英数语.体..',
  '语英数..语.',
  '数英语.体..',
  '.语数....',
  '....语英.',
]
const EIGHTH_WEEK = ['数语英.体.', '语数.英..', '英语数...', '数英语.体.', '语数英...', '', '']

export function seedTimetables(school: School): Timetable[] {
  const memid = named(school, 'admin').mem_id
  const monday = mondayOf(school.clock.now())
  const favourites = ['teacher', 'colleague'].map((account) => named(school, account))
  const classid = favourites[0].classes[0].class_id

  const days = (gradeid: number, week: string[], staff: Member[] = staffOf(school, SCHOOL_ID)) => {
    // The app only shows the names of people with a teaching position.
    const teachers = [...favourites, ...staff].filter(
      (member) => hasPosition(member, 5, 6, 7) && list(member.grade_ids).includes(`${gradeid}`),
    )
    const cell = (letter: string) => {
      const subject = SUBJECT_IDS[letter] ?? ''
      const teacher = teachers.find(({ subject_ids }) => list(subject_ids).includes(subject))
      return teacher ? `${subject},${teacher.mem_id}` : ''
    }
    return week.map((day, index) => ({
      id: nextId(school),
      numth: index + 1,
      numtext: dayText([...day].map(cell)),
      memid,
    }))
  }

  const usual = {
    school_id: SCHOOL_ID,
    type: GRADE_TIMETABLE,
    title: '',
    classid: 0,
    gradeid: SEVENTH_GRADE,
    starttime: monday - 21 * DAY,
    total: 7,
    nums: 7,
    timelist: USUAL_TIMES,
    memid,
    status: 0,
  }
  const ofClass = { ...usual, type: CLASS_TIMETABLE, classid }
  const fortnight = days(SEVENTH_GRADE, [...CLASS_WEEK, ...CLASS_WEEK], teachersOf(school, classid))
  const early = { gradeid: EIGHTH_GRADE, nums: 6, timelist: EARLY_TIMES }
  return [
    { ...ofClass, id: 1, title: '单双周', total: 14, items: fortnight },
    { ...usual, ...early, id: 2, items: days(EIGHTH_GRADE, EIGHTH_WEEK) },
    { ...usual, id: 3, status: 1, items: days(SEVENTH_GRADE, SEVENTH_WEEK) },
    { ...ofClass, id: 4, title: '复习周', starttime: monday + 14 * DAY, status: 1, items: [] },
  ]
}
