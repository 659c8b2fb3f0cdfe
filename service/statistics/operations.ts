/*
 * Answers the statistics pages with counts of rows that other subjects own. Each handler first
 * passes its rows through `inWindow`, which refuses callers without the right to see them and
 * keeps the rows of their school and period. It then reduces the rows to the fields to group by,
 * and `tally` merges the equal ones. Nothing is stored or changed here.
 */
import {
  DICTIONARY,
  GRADES,
  list,
  memberById,
  memberOf,
  nameOf,
  passes,
  SUBJECTS,
  textOf,
} from '../core/index.ts'
import type { Call, Family, School } from '../core/index.ts'
import { isCalendarEntry } from '../news/articles.ts'
import type { Resource } from '../office/tables.ts'
import { topicRow } from '../office/topics.ts'
import { inWindow, tally } from './counting.ts'

/**
 * An unknown member gets an empty name, so the rows still count under their `memid`.
 */
const person = (school: School, memid: number) => ({ memid, memname: memberById(school, memid)?.name ?? '' })

/**
 * `tally` compares whole records as JSON. A record must therefore hold nothing but the grouping
 * fields, always in the same order: with a row's own `id` in it, every total would be 1.
 */
export const counts: Family = {
  'GET /Electronic.Notice/stat': (call) => {
    const { announcements, checks, posts, safety } = call.school.news
    const notices = inWindow(call, announcements)
    // Calendar entries are announcements too. They are taken out of `notice`, so that each
    // announcement counts in one of the two numbers only.
    const schedule = notices.filter((notice) => isCalendarEntry(call.school, notice)).length
    const [check, circle, records] = [checks, posts, safety].map((rows) => inWindow(call, rows).length)
    return { notice: notices.length - schedule, schedule, check, circle, safety: records }
  },

  // Grouped by type, it counts reporters; grouped by status, it counts types.
  'GET /Logistic.Repair/stat': (call) =>
    tally(
      inWindow(call, call.school.repair.reports).map(({ type, status, mem_id }) => ({
        type,
        ...(call.params.status === 'all' ? { status } : person(call.school, mem_id)),
      })),
    ),

  // Anonymous letters (`anonymous` 0) are counted without their writer's name.
  'GET /Electronic.Suggest/stat': (call) =>
    tally(
      inWindow(call, call.school.mailbox.letters).map(({ type, anonymous, memcode }) => ({
        type,
        memid: (anonymous && memberOf(call.school, memcode)?.mem_id) || '',
      })),
    ),

  'GET /Unit.Enroll/stat': (call) =>
    tally(
      inWindow(call, call.school.enroll.applications)
        .filter(({ is_show }) => is_show)
        .map(({ grade_id, mem_id }) => ({ gradeid: grade_id, ...person(call.school, mem_id) })),
    ),

  'GET /Electronic.Job/stat': (call) => {
    const { school } = call
    // `inWindow` filters by `create_time`, so a job is counted in the period of its last update.
    const logs = school.office.jobs.map((job) => ({ ...job, create_time: job.update_time }))
    return tally(
      inWindow(call, logs).map(({ mem_id }) => ({
        ...person(school, mem_id),
        grade_ids: memberById(school, mem_id)?.grade_ids ?? '',
      })),
    )
  },

  'GET /Electronic.ClassNotice/stat': (call) =>
    tally(
      inWindow(call, call.school.office.classNotices)
        .filter(({ status }) => status)
        .map(({ type, memcode }) => ({ type, memcode, memname: nameOf(call.school, memcode) })),
    ),

  'GET /Course.Plan/schoolStat': (call) => {
    const { params, school } = call
    // The grade filter applies to both parts of the answer, so the teachers' totals cover the same
    // resources as `stat`.
    const resources = inWindow(call, school.office.resources).filter(({ grade_id }) =>
      passes(params.grade_id, grade_id),
    )
    return {
      stat: params.subject_id === 'all' ? bySubject(resources) : byGrade(resources),
      teach: [...new Set(resources.map(({ mem_id }) => mem_id))].map((id) => teacherRow(call, id, resources)),
    }
  },

  // The app finds a topic's type by its dictionary entry. There is no choice of school stage, so all grades are
  // counted.
  'GET /Course.Today/stat': (call) =>
    tally(
      inWindow(call, call.school.office.topics)
        .map(topicRow)
        .flatMap(({ typetext, grade_id }) => {
          // A text without an entry gives an undefined type, which JSON leaves out. Such topics
          // are still counted, in one group per grade.
          const type = DICTIONARY.find(({ datavalue }) => datavalue === typetext)?.id
          // A topic for several grades counts once for each: "7,8" adds one to grade 7 and one to
          // grade 8.
          return list(grade_id).map((grade) => ({ type, gradeid: Number(grade) }))
        }),
    ),
}

/**
 * `tally` returns groups in order of first appearance, so they are sorted by number here.
 */
const byGrade = (resources: Resource[]) =>
  tally(resources.map(({ grade_id }) => ({ gradeid: grade_id, gradename: textOf(GRADES, grade_id) }))).sort(
    (a, b) => a.gradeid - b.gradeid,
  )

const bySubject = (resources: Resource[]) =>
  tally(
    resources.map(({ subject_id }) => ({ subjectid: subject_id, subjectname: textOf(SUBJECTS, subject_id) })),
  ).sort((a, b) => a.subjectid - b.subjectid)

/** Counts a teacher's resources. One counts as used once it was shown on a class's day, or watched by a class. */
function teacherRow({ school }: Call, mem_id: number, resources: Resource[]) {
  // The list is already limited to the period and the grade, and so are all numbers of the row.
  const own = resources.filter((resource) => resource.mem_id === mem_id)
  // Distinct ids in one string: grades 8, 9 and 8 become "8,9".
  const idsOf = (field: 'grade_id' | 'subject_id') =>
    [...new Set(own.map((resource) => resource[field]))].join()
  return {
    ...person(school, mem_id),
    total: own.length,
    totaled: own.filter(({ starttime, looks }) => looks || (starttime && starttime <= school.clock.now()))
      .length,
    grade_ids: idsOf('grade_id'),
    subject_ids: idsOf('subject_id'),
  }
}
