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
import type { Call, Family, Fields, SchoolClass } from '../core/index.ts'
import { readableClasses, readsGrade, resultFilter } from './access.ts'
import {
  averages,
  byName,
  classesIn,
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
    const mayRead = resultFilter(call)
    const own = classesOf(call.school, call.member)
    // The app names the classes of today, and a family's former ones come with them.
    const isFormer = (one: SchoolClass) => !isStaff(call.member) && !own.includes(one)
    const classes = readableClasses(call).filter(
      (one) => passes(call.params.classcode, one.fromid) || isFormer(one),
    )
    const rows = examsOf(call).flatMap((exam) =>
      classes
        .filter(({ fromid }) => resultsOf(exam, fromid).some(mayRead))
        .map(({ fromid, classname }) => ({ ...examRow(exam), classcode: fromid, classname })),
    )
    return examPage(rows, call.params)
  },

  'GET /Electronic.Examresult/gradeIndex': (call) => {
    const exams = examsOf(call).filter(
      ({ grade_id }) => readsGrade(call, grade_id) && passes(call.params.grade_id, grade_id),
    )
    return examPage(exams.map(examRow), call.params)
  },

  'GET /Electronic.Examresult/getClasses': (call) =>
    askedClasses(call).map(({ fromid, classname, class_name, school_id, grade_id, year }) => ({
      value: fromid,
      text: classname,
      class_name,
      school_id,
      grade_id,
      year,
    })),

  'GET /Electronic.Examresult/classDetail': (call) => {
    const [{ fromid: classcode, grade_id }] = askedClasses(call)
    const exam = askedExam(call, grade_id)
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
    const classes = askedClasses(call)
    const exams = examsOfYear(call, classes[0].grade_id)
    const codes = classes.map(({ fromid }) => fromid)
    const sat = (exam: Exam) => classesIn(exam).filter((code) => codes.includes(code))
    const byClass = (exam: Exam) =>
      Object.fromEntries(sat(exam).map((code) => [code, classRows(call, exam, code)]))
    const students = exams
      .flatMap(({ results }) => results)
      .filter(resultFilter(call))
      .filter(({ classcode }) => codes.includes(classcode))
    return {
      classes: classes.map(className),
      subjectes,
      stues: Object.fromEntries(students.map(({ stucode }) => [stucode, nameOf(call.school, stucode)])),
      avgs: exams.flatMap((exam) => sat(exam).map((code) => averages(exam, code))),
      avgs2: exams.map((exam) => averages(exam)),
      rows: Object.fromEntries(exams.map((exam) => [exam.examtime, byClass(exam)])),
    }
  },

  'GET /Electronic.Examresult/gradeDetail': (call) => {
    const exam = askedExam(call, askedGrade(call))
    return {
      ...gradeFacts(call, [exam]),
      title: exam.title,
      info: byName(exam.info),
      rows: gradeRows(examsOf(call), exam),
    }
  },

  'GET /Electronic.Examresult/gradeTrend': (call) => {
    const exams = examsOfYear(call, askedGrade(call))
    return {
      ...gradeFacts(call, exams),
      rows: Object.fromEntries(exams.map((exam) => [exam.examtime, gradeRows(examsOf(call), exam)])),
    }
  },

  // This reply alone names its subjects in place of their keys.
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
    if (history.length && !history.some(({ own }) => mayRead(own))) refuse(NO_RIGHT)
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

const examsOfYear = (call: Call, grade: number) =>
  examsOf(call).filter(({ grade_id, year }) => grade_id === grade && passes(call.params.year, year))

const className = ({ fromid, classname, class_name }: SchoolClass) => ({
  classcode: fromid,
  classname,
  class_name,
})

function examRow({ school_id, grade_id, year, title, examtime }: Exam) {
  const grade_name = textOf(GRADES, grade_id)
  return { school_id, grade_id, grade_name, year, title, examtime }
}

function examPage(rows: ReturnType<typeof examRow>[], params: Fields) {
  const wanted = rows.filter(
    ({ year, title }) => passes(params.year, year) && title.includes(text(params.title)),
  )
  const years = [...new Set(rows.map(({ year }) => year))]
  return { ...pageOf(wanted, params), yeares: years.map((year) => ({ value: year, text: year })) }
}

/** At least one, and all of them readable. */
function askedClasses(call: Call): SchoolClass[] {
  const readable = readableClasses(call)
  const classes = list(call.params.classcode).map(
    (code) => readable.find(({ fromid }) => fromid === code) ?? refuse(NO_RIGHT),
  )
  return classes.length ? classes : refuse('班级不存在')
}

function askedGrade(call: Call): number {
  const grade_id = whole(call.params.grade_id)
  return readsGrade(call, grade_id) ? grade_id : refuse(NO_RIGHT)
}

const askedExam = (call: Call, grade_id: number) =>
  examsOfYear(call, grade_id).find(({ examtime }) => examtime === whole(call.params.examtime)) ??
  refuse(NO_EXAM)

function askedResult(call: Call) {
  const { id, stucode, examtime } = call.params
  for (const exam of examsOf(call)) {
    const own = exam.results.find((row) =>
      text(stucode) ? row.stucode === stucode && exam.examtime === whole(examtime) : row.id === whole(id),
    )
    if (own) return resultFilter(call)(own) ? { exam, own } : refuse(NO_RIGHT)
  }
  return refuse('没有该学生的成绩')
}

function classRows(call: Call, exam: Exam, classcode: string) {
  return resultsOf(exam, classcode)
    .filter(resultFilter(call))
    .map((own) => ({ ...rankedRow(examsOf(call), exam, own), stuname: nameOf(call.school, own.stucode) }))
}

function gradeFacts({ school, member, params }: Call, exams: Exam[]) {
  const classes = ofMySchool(school.classes, member).filter(
    ({ grade_id }) => grade_id === whole(params.grade_id),
  )
  const teaches = classes.flatMap(({ id, fromid }) =>
    teachersOf(school, id).map((teacher) => ({
      teachcode: teacher.uniquecode,
      teachname: teacher.name,
      classcode: fromid,
      note: teacher.classes.find(({ class_id }) => class_id === id)?.note ?? '',
    })),
  )
  return {
    classes: classes.map(className),
    subjectes,
    teaches,
    avgs: exams.flatMap((exam) => classesIn(exam).map((code) => averages(exam, code))),
    avgs2: exams.map((exam) => averages(exam)),
  }
}
