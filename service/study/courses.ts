/*
 * Serves the lesson library: lists by school, shared, featured or favourite, a single course, and
 * the reactions to it. Lists filter the courses with `matches` and turn them into rows with
 * `courseRow`, while requests for one course go through `courseOf`, which checks access.
 * Favourites live on the course itself, in `collectors`, and are shown to each caller only as
 * their own time of collecting.
 */
import {
  Done,
  found,
  GRADES,
  pageOf,
  passes,
  SCHOOL_ID,
  SUBJECTS,
  text,
  textOf,
  unitOf,
  VERSIONS,
  whole,
} from '../core/index.ts'
import type { Family, Fields, OpenCall, School } from '../core/index.ts'
import { addLevel, addPlay, addPraise, reactionsOf } from './resources.ts'
import type { Course } from './resources.ts'

const AMONG_SCHOOLS = 2
const FILTERS = ['grade_id', 'subject_id', 'version_id', 'semester'] as const
const KEYWORDS = {
  guide: ['导案', 1],
  plan: ['教案', 2],
  sheet: ['学案', 3],
  more: ['拓展', 4],
  test: ['试题', 5],
}

/** The caller's school. Visitors see the demo school. */
const schoolOf = ({ member }: OpenCall) => member?.school_id ?? SCHOOL_ID

/**
 * A course is open if it is featured, shared among schools, or from the caller's own school.
 */
function openCourses(call: OpenCall): Course[] {
  return call.school.study.courses.filter(
    ({ school_id, share, good }) => good || share === AMONG_SCHOOLS || school_id === schoolOf(call),
  )
}

/**
 * A course that exists but isn't open to the caller gets the same refusal as one that doesn't
 * exist.
 */
const courseOf = (call: OpenCall) => found(openCourses(call), call.params.id, '资源不存在')

/** When the caller marked a course as a favourite; 0 if they didn't. */
const collectTime = ({ collectors }: Course, { member }: OpenCall) =>
  collectors[member?.uniquecode ?? ''] ?? 0

/** The entries of all courses that the caller can open. */
export const courseEntries = (call: OpenCall) => openCourses(call).flatMap(({ list }) => list)

function matches(course: Course, params: Fields): boolean {
  // The word may be in the title or in the plan's name. An empty one is part of every name and so
  // filters nothing.
  const word = text(params.plan_name).trim()
  return (
    FILTERS.every((field) => passes(params[field], course[field])) &&
    (params.year === 'all' || passes(params.year, course.year)) &&
    [course.title, course.plan_name].some((name) => name.includes(word))
  )
}

function courseRow(school: School, course: Course) {
  // The fields are picked one by one, which keeps `collectors`, with the codes of other members,
  // out of the lists.
  const { id, title, plan_name, module_name, year, semester, school_id, mem_name, create_time } = course
  return {
    ...{ id, title, plan_name, module_name, year, semester, school_id, mem_name, create_time },
    school_name: unitOf(school, school_id)?.name,
    grade_name: textOf(GRADES, course.grade_id),
    subject_name: textOf(SUBJECTS, course.subject_id),
    version_name: VERSIONS.find(({ version_id }) => version_id === course.version_id)?.version_name,
  }
}

/** A row for each lesson, with the versions of different teachers in `sub`. */
function groupsOf(school: School, courses: Course[]) {
  const rows = courses.map((course) => courseRow(school, course))
  // Titles keep the order in which they first appear, and the first version also supplies the
  // fields of the lesson's own row.
  return [...new Set(rows.map(({ title }) => title))].map((title) => {
    const sub = rows.filter((row) => row.title === title)
    return { ...sub[0], sub }
  })
}

function pageOfCourses(call: OpenCall, courses: Course[]) {
  const rows = courses
    .filter((course) => matches(course, call.params))
    .map((course) => ({ ...courseRow(call.school, course), collecttime: collectTime(course, call) }))
  return pageOf(rows, call.params)
}

const featured = (call: OpenCall) =>
  pageOfCourses(
    call,
    call.school.study.courses.filter(({ good }) => good),
  )

/**
 * Starts from the open courses, so a favourite disappears from the list if its course is no longer
 * open to the caller. The filter returns a new array, so sorting it leaves the order of the table
 * alone.
 */
function favourites(call: OpenCall) {
  const kept = openCourses(call).filter((course) => collectTime(course, call))
  return pageOfCourses(
    call,
    kept.sort((a, b) => collectTime(b, call) - collectTime(a, call)),
  )
}

/**
 * Entries under `anyone` also serve visitors, who have no `member`. The plain functions can rely
 * on one.
 */
export const schoolCourses: Family = {
  'GET /Course.Plan/schoolInList': {
    anyone: (call) => {
      const { params, school } = call
      // `collect` takes precedence: `share` is ignored when favourites are requested.
      if (whole(params.collect)) return favourites(call)
      const isShared = whole(params.share) === AMONG_SCHOOLS
      const courses = school.study.courses.filter(({ share, school_id }) =>
        isShared ? share === AMONG_SCHOOLS : school_id === schoolOf(call),
      )
      const groups = groupsOf(
        school,
        courses.filter((course) => matches(course, params)),
      )
      // Taken from the courses before the filters, so that choosing one year doesn't remove the
      // others from the choice. Newest first.
      const yearArr = [...new Set(courses.map(({ year }) => year))].sort().reverse()
      // The shared list ignores the requested page, as `pageOf` gets no parameters for it.
      return { ...pageOf(groups, isShared ? {} : params), yearArr }
    },
  },

  'GET /Course.Plan/schoolGoodList': { anyone: featured },
  'GET /Course.Plan/goodList': featured,

  'GET /Course.Plan/schoolInView': {
    anyone: (call) => {
      const course = courseOf(call)
      return {
        ...courseRow(call.school, course),
        ...reactionsOf(course, call.member),
        collect: Number(collectTime(course, call) > 0),
        keywords: KEYWORDS,
        list: course.list,
      }
    },
  },

  'POST /Course.Plan/addPlay': (call) => addPlay(courseOf(call)),
  'POST /Course.Plan/addPraise': (call) => addPraise(courseOf(call), call),
  'POST /Course.Plan/addLevel': (call) => addLevel(courseOf(call), call),

  // For the app, every status except 200 means that the course is no longer a favourite.
  'POST /Course.Plan/addCollect': (call) => {
    // Works as a switch: the first call adds the caller, the next removes them. The stored time
    // decides the order of the favourites.
    const { collectors } = courseOf(call)
    const { uniquecode } = call.member
    if (uniquecode in collectors) {
      delete collectors[uniquecode]
      return new Done('已取消收藏', 1, { status: 201 })
    }
    collectors[uniquecode] = call.school.clock.now()
    return new Done('收藏成功', 1)
  },
}
