import {
  currentSemester,
  dateText,
  GRADES,
  hasPosition,
  isStaff,
  nameOf,
  ofMySchool,
  passes,
  refuse,
  SUBJECTS,
  textOf,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { classesOfTask, startsWithin } from './records.ts'

const OVERSEERS = [1, 2, 3, 15]

function tally<Key>(keys: Key[]): [Key, number][] {
  const totals = new Map<Key, number>()
  for (const key of keys) totals.set(key, (totals.get(key) ?? 0) + 1)
  return [...totals]
}

function boundsOf({ school, member, params }: Call): Fields {
  if (params.timeflag !== 'semester') return params
  const { starttime, endtime } = currentSemester(school, member.school_id) ?? refuse('未设置学期时间')
  return { start_time_start: starttime, start_time_end: dateText(endtime) }
}

export const statistics: Family = {
  // Returns all teachers, regardless of `limit`, since the page can show a longer ranking without another request.
  'GET /Course.Homework/schoolStat': (call) => {
    const { school, member, params } = call
    if (!isStaff(member) || !hasPosition(member, ...OVERSEERS)) refuse('没有查看统计的权限')
    const bounds = boundsOf(call)
    const counted = ofMySchool(school.homework.tasks, member)
      .filter((task) => startsWithin(task, bounds))
      .map((task) => ({
        ...task,
        grade: Number(task.gradeid) || (classesOfTask(school, task)[0]?.grade_id ?? 0),
      }))
      .filter(({ grade }) => passes(params.gradeid, grade))
    const totalsBy = (field: 'grade' | 'subjectid') =>
      tally(counted.map((task) => task[field]).sort((a, b) => a - b))
    const stat =
      params.subjectid === 'all'
        ? totalsBy('subjectid').map(([subjectid, total]) => ({
            subjectid,
            subjectname: textOf(SUBJECTS, subjectid),
            total,
          }))
        : totalsBy('grade').map(([gradeid, total]) => ({
            gradeid,
            gradename: textOf(GRADES, gradeid),
            total,
          }))
    const publishers = tally(counted.map(({ sender }) => sender))
    return {
      stat,
      teach: publishers.map(([sender, total]) => ({ sender, sendername: nameOf(school, sender), total })),
    }
  },
}
