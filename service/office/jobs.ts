import {
  calendar,
  dateText,
  DAY,
  Done,
  isStaff,
  knows,
  memberOf,
  moment,
  mondayOf,
  nextId,
  refuse,
  text,
  timeAt,
  whole,
} from '../core/index.ts'
import type { Call, Family, School } from '../core/index.ts'
import type { Job } from './tables.ts'

const WEEK = 7 * DAY
const MOST_WEEKS = 54
const NO_WEEK = '日志的周次不正确'

export const electronicJob: Family = {
  'GET /Electronic.Job/getMemJob': ({ params, member, school }) => {
    const owner = memberOf(school, text(params.memcode)) ?? member
    if (!isStaff(member) || (owner !== member && !knows(school, member, owner)))
      refuse('没有查看该日志的权限')
    return { job: jobOf(school, owner.mem_id, moment(params.datestart) || refuse(NO_WEEK)) ?? '' }
  },

  // Each day is saved separately, so ignore the copy of all days in the request.
  'POST /Electronic.Job/add': (call) => {
    const { params } = call
    return new Done(
      '保存成功',
      saveWeek(call, moment(params.datestart) || refuse(NO_WEEK), params.content).id,
    )
  },

  'POST /Electronic.Job/dayJob': (call) => {
    const { params, school } = call
    const [year, weeks, week] = [whole(params.year), whole(params.weeks), whole(params.week)]
    if (year < 1970 || year > 9999 || weeks < 1 || weeks > MOST_WEEKS || week < 1 || week > 7) refuse(NO_WEEK)
    const job = saveWeek(call, timeAt(year, 1) + (weeks - 1) * WEEK, params.contents)
    const id = job.sub.find((entry) => entry.week === week)?.id ?? nextId(school)
    const content = text(params.content)
    job.sub = job.sub.filter((entry) => entry.week !== week)
    if (content) job.sub = [...job.sub, { id, week, content }].sort((a, b) => a.week - b.week)
    return new Done('保存成功', id)
  },
}

/** The log of a week, identified by its Monday, since the week of New Year has two numbers. */
function jobOf(school: School, mem_id: number, day: number): Job | undefined {
  const monday = dateText(mondayOf(day))
  return school.office.jobs.find((job) => job.mem_id === mem_id && job.datestart === monday)
}

/** An empty log for the week that contains this day, named after its Monday. */
export function blankWeek(school: School, member: Call['member'], day: number): Job {
  const monday = mondayOf(day)
  const { year } = calendar(monday)
  const week = (monday - mondayOf(timeAt(year, 1))) / WEEK + 1
  return {
    id: nextId(school),
    school_id: member.school_id,
    mem_id: member.mem_id,
    datestart: dateText(monday),
    year,
    week,
    title: `${year}年${week}周工作日志`,
    summary: '',
    content: '',
    sub: [],
    update_time: school.clock.now(),
  }
}

function saveWeek({ params, member, school }: Call, day: number, plan: unknown): Job {
  // New teachers can write one before a school has accepted them: nobody else can read it.
  if (!isStaff(member)) refuse('仅限教职工')
  const blank = blankWeek(school, member, day)
  const job = jobOf(school, member.mem_id, day) ?? blank
  if (job === blank) school.office.jobs.unshift(job)
  return Object.assign(job, {
    title: text(params.title).trim() || blank.title,
    summary: text(params.summary),
    content: text(plan),
    update_time: school.clock.now(),
  })
}
