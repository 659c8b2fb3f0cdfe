/*
 * Answers requests about exam results, per class, grade and student, in lists, single exams and
 * trends. Handlers start from the exams of the caller's school, narrow them by the request's
 * parameters, and take figures from figures.ts, so nothing is stored here. Rights come from
 * access.ts: lists drop what the caller can't read, while the asked... helpers end the request
 * through refuse. Exams must stay newest first throughout, because the previous exam and the
 * latest class names are found by position.
 */
import {
  classesOf,
  GRADES,
  isStaff,
  list,
  nameOf,
  ofMySchool,
  pageOf,
  passes,
  refuse,
  teachersOf,
  text,
  textOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { classesWithResults, readableClasses, readsGrade, resultFilter } from './access.ts'
import {
  averages,
  byName,
  classesIn,
  examClass,
  gradeRows,
  historyOf,
  rankedRow,
  resultsOf,
  SUBJECT_NAMES as subjectes,
} from './figures.ts'
import type { Exam } from './figures.ts'

const NO_RIGHT = '没有查看该成绩的权限'
const NO_EXAM = '考试不存在'

export const electronicExamresult: Family = {
  'GET /Electronic.Examresult/classIndex': (call) => {
    const readable = classesWithResults(call)
    const own = classesOf(call.school, call.member).map(({ fromid }) => fromid)
    // The app requests today's classes. For families, also include those that the student was in before.
    const isFormer = (code: string) => !isStaff(call.member) && !own.includes(code)
    // One row per exam and class. If a student moved from class 14 to 15 and the app asks for 15,
    // exams sat in 14 still pass through isFormer; for staff the requested class decides alone.
    const rows = examsOf(call).flatMap((exam) =>
      readable(exam)
        .filter(({ classcode }) => passes(call.params.classcode, classcode) || isFormer(classcode))
        .map(({ classcode, classname }) => ({ ...examRow(exam), classcode, classname })),
    )
    return examPage(rows, call.params)
  },

  'GET /Electronic.Examresult/gradeIndex': (call) => {
    // Staff without a grade to read get an empty page here, not a refusal.
    const exams = examsOf(call).filter(
      ({ grade_id }) => readsGrade(call, grade_id) && passes(call.params.grade_id, grade_id),
    )
    return examPage(exams.map(examRow), call.params)
  },

  'GET /Electronic.Examresult/getClasses': (call) =>
    askedClasses(call, examsOf(call)).map(({ classcode, classname, class_name }) => ({
      value: classcode,
      text: classname,
      class_name,
    })),

  'GET /Electronic.Examresult/classDetail': (call) => {
    const exams = askedExams(call)
    // Only the first requested class counts. Destructuring needs no check, since askedClasses
    // refuses an empty list.
    const [{ classcode }] = askedClasses(call, exams)
    // At one time two grades may have exams, and the class decides which is meant. The default
    // runs only if none is left; a class that missed its grade's exam gets that exam with empty
    // rows.
    const [exam = refuse(NO_EXAM)] = examsOfClass(call, exams, classcode)
    return {
      ...examRow(exam),
      classcode,
      subjectes,
      info: byName(exam.info),
      avgs: averages(exam, classcode),
      avgs2: averages(exam),
      rows: classRows(call, exam, classcode),
    }
  },

  'GET /Electronic.Examresult/classTrend': (call) => {
    const ofYear = examsOfYear(call)
    const classes = askedClasses(call, ofYear)
    // The first requested class settles the grade for the whole trend. With a single grade, exams
    // of two grades held at the same time can't overwrite each other in rows, which is keyed by
    // examtime.
    const exams = examsOfClass(call, ofYear, classes[0].classcode)
    const codes = classes.map(({ classcode }) => classcode)
    const sat = (exam: Exam) => classesIn(exam).filter((code) => codes.includes(code))
    const byClass = (exam: Exam) =>
      Object.fromEntries(sat(exam).map((code) => [code, classRows(call, exam, code)]))
    // Names are gathered from readable rows only, so a family receives no classmates' names. A
    // student found in several exams ends up as one entry in stues.
    const mayRead = resultFilter(call)
    const students = exams
      .flatMap((exam) => exam.results.filter((row) => mayRead(exam, row)))
      .filter(({ classcode }) => codes.includes(classcode))
    return {
      classes,
      subjectes,
      stues: Object.fromEntries(students.map(({ stucode }) => [stucode, nameOf(call.school, stucode)])),
      avgs: exams.flatMap((exam) => sat(exam).map((code) => averages(exam, code))),
      avgs2: exams.map((exam) => averages(exam)),
      rows: Object.fromEntries(exams.map((exam) => [exam.examtime, byClass(exam)])),
    }
  },

  'GET /Electronic.Examresult/gradeDetail': (call) => {
    const grade = askedGrade(call)
    // The right to the grade is checked first, so a caller without it gets NO_RIGHT whether or not
    // the exam exists.
    const exam = askedExams(call).find(({ grade_id }) => grade_id === grade) ?? refuse(NO_EXAM)
    return {
      ...gradeFacts(call, [exam]),
      title: exam.title,
      info: byName(exam.info),
      rows: gradeRows(examsOf(call), exam),
    }
  },

  'GET /Electronic.Examresult/gradeTrend': (call) => {
    const grade = askedGrade(call)
    const exams = examsOfYear(call).filter(({ grade_id }) => grade_id === grade)
    // gradeRows receives the exams of other years too, because changes in rank need the exam
    // before, which may lie outside the requested year.
    return {
      ...gradeFacts(call, exams),
      rows: Object.fromEntries(exams.map((exam) => [exam.examtime, gradeRows(examsOf(call), exam)])),
    }
  },

  // Unlike other replies, this one contains the subjects' names rather than their keys.
  'GET /Electronic.Examresult/stuDetail': (call) => {
    const { exam, own } = askedResult(call)
    const { result, subjectrank, subjectrank2, ...row } = rankedRow(examsOf(call), exam, own)
    return {
      ...examRow(exam),
      ...row,
      info: byName(exam.info),
      result: byName(result),
      subjectrank: byName(subjectrank),
      subjectrank2: byName(subjectrank2),
    }
  },

  'GET /Electronic.Examresult/stuTrend': (call) => {
    const exams = examsOf(call)
    const mayRead = resultFilter(call)
    const history = historyOf(exams, text(call.params.stucode), whole(call.params.grade_id))
    // One readable exam is enough to read the whole trend, for example for a teacher whose class
    // the student joined later. A student without results in that grade gives empty rows instead
    // of a refusal.
    if (history.length && !history.some(({ exam, own }) => mayRead(exam, own))) refuse(NO_RIGHT)
    const rows = history.map(({ exam, own }) => ({
      ...examRow(exam),
      ...rankedRow(exams, exam, own),
      avgs: averages(exam, own.classcode),
      avgs2: averages(exam),
    }))
    return { subjectes, rows }
  },
}

const examsOf = ({ school, member }: Call) => ofMySchool(school.scores.exams, member)

const examsOfYear = (call: Call) => examsOf(call).filter(({ year }) => passes(call.params.year, year))

/** The requested exams. Two grades may have exams at the same time. */
const askedExams = (call: Call) =>
  examsOfYear(call).filter(({ examtime }) => examtime === whole(call.params.examtime))

/**
 * Picks fields one by one so that classes and results, which hold the whole grade's scores, stay
 * out of replies.
 */
function examRow({ school_id, grade_id, year, title, examtime }: Exam) {
  const grade_name = textOf(GRADES, grade_id)
  return { school_id, grade_id, grade_name, year, title, examtime }
}

function examPage(rows: ReturnType<typeof examRow>[], params: Fields) {
  const wanted = rows.filter(
    ({ year, title }) => passes(params.year, year) && title.includes(text(params.title)),
  )
  // Taken from the rows before filtering, so the choice of years doesn't shrink once a year or
  // title is picked.
  const years = [...new Set(rows.map(({ year }) => year))]
  return { ...pageOf(wanted, params), yeares: years.map((year) => ({ value: year, text: year })) }
}

/** The requested classes, which the caller must be allowed to read, with their names in the newest exam. */
function askedClasses(call: Call, exams: Exam[]): Exam['classes'] {
  // The order matters: find takes the first match, so a name from the newest exam wins over
  // today's. Today's classes come last, for classes that sat none of these exams.
  const readable = [...exams.flatMap(classesWithResults(call)), ...readableClasses(call).map(examClass)]
  // A single unreadable code refuses the whole request.
  const classes = list(call.params.classcode).map(
    (code) => readable.find(({ classcode }) => classcode === code) ?? refuse(NO_RIGHT),
  )
  return classes.length ? classes : refuse('班级不存在')
}

/** The exams of the grade that the class was in at the time, including those that it missed. */
function examsOfClass({ school }: Call, exams: Exam[], code: string): Exam[] {
  // A class that sat in grade 8 and has since moved to 9 still gets 8 here, from the exam. Today's
  // grade serves only if no exam lists the class; if that is unknown too, no exam matches.
  const grade =
    exams.find((exam) => classesIn(exam).includes(code))?.grade_id ??
    school.classes.find(({ fromid }) => fromid === code)?.grade_id
  return exams.filter(({ grade_id }) => grade_id === grade)
}

function askedGrade(call: Call): number {
  const grade_id = whole(call.params.grade_id)
  return readsGrade(call, grade_id) ? grade_id : refuse(NO_RIGHT)
}

function askedResult(call: Call) {
  const { id, stucode, examtime } = call.params
  for (const exam of examsOf(call)) {
    // With a stucode, the exam time must match as well; without one, the row's id decides. The
    // first match is final: it is returned or refused, and the search doesn't go on.
    const own = exam.results.find((row) =>
      text(stucode) ? row.stucode === stucode && exam.examtime === whole(examtime) : row.id === whole(id),
    )
    if (own) return resultFilter(call)(exam, own) ? { exam, own } : refuse(NO_RIGHT)
  }
  return refuse('没有该学生的成绩')
}

/**
 * The filter limits which rows are returned, not whom they are ranked against, so a parent sees
 * the child's true rank among all who took part.
 */
function classRows(call: Call, exam: Exam, classcode: string) {
  const mayRead = resultFilter(call)
  return resultsOf(exam, classcode)
    .filter((row) => mayRead(exam, row))
    .map((own) => ({ ...rankedRow(examsOf(call), exam, own), stuname: nameOf(call.school, own.stucode) }))
}

function gradeFacts({ school }: Call, exams: Exam[]) {
  const oldestFirst = exams.toReversed().flatMap(({ classes }) => classes)
  // For a repeated key a Map keeps the last value, so going from oldest to newest leaves the
  // latest name of a class.
  const sat = new Map(oldestFirst.map((one) => [one.classcode, one]))
  const classes = [...sat.values()]
  const teaches = school.classes
    .filter(({ fromid }) => sat.has(fromid))
    .flatMap(({ id, fromid }) =>
      teachersOf(school, id).map((teacher) => ({
        teachcode: teacher.uniquecode,
        teachname: teacher.name,
        classcode: fromid,
        note: teacher.classes.find(({ class_id }) => class_id === id)?.note ?? '',
      })),
    )
  return {
    classes,
    subjectes,
    teaches,
    avgs: exams.flatMap((exam) => classesIn(exam).map((code) => averages(exam, code))),
    avgs2: exams.map((exam) => averages(exam)),
  }
}
