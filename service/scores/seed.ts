import { DAY, HOUR, nextId, Register, SCHOOL_ID, startOfDay, studentsOf, teachersOf } from '../core/index.ts'
import type { Member, School, SchoolClass } from '../core/index.ts'
import { examClass } from './figures.ts'
import type { BySubject, Exam } from './figures.ts'

const [THIRD, SEVENTH, EIGHTH] = [4, 8, 9]
const TITLES = ['入学摸底考试', '第一次月考', '单元综合检测', '期中考试', '第二次月考', '期末模拟考试']
/** Positions in `TITLES`: the exam without English, and the one that a class of the third grade missed. */
const [SHORT, MISSED] = [2, 4]
const WEEKLY_TESTS = 22

const PRIMARY = { chinese: 100, maths: 100, english: 100, science: 50 }
const JUNIOR = { chinese: 120, maths: 120, english: 120, ethics: 100, history: 100 }

/** A number between 0 and 1 that looks random, but is the same at every start. */
function chance(...seeds: number[]): number {
  const wave = Math.sin(seeds.reduce((mixed, seed) => mixed * 31 + seed, 7)) * 10_000
  return wave - Math.floor(wave)
}

/** A student's scores. They depend on the student's level, on preferences for a subject, and slightly on the day. */
function scoresOf({ mem_id }: Member, info: BySubject, round: number): BySubject {
  const share = (subject: number) =>
    0.56 + 0.24 * chance(mem_id) + 0.08 * chance(mem_id, subject) + 0.12 * chance(mem_id, subject, round)
  return Object.fromEntries(
    Object.entries(info).map(([key, full], subject) => [key, Math.round(full * share(subject))]),
  )
}

/** Makes the first class's maths teacher also teach science in the second class. */
function addScienceTeacher(school: School, [first, second]: SchoolClass[]) {
  const teacher = teachersOf(school, first.id).find(({ subject_ids }) => subject_ids === '2')
  if (teacher) new Register(school, school.clock.now(), school.members).joinClass(teacher, second, 7, '科学')
}

/** The exams, newest first. */
export function seedExams(school: School): Exam[] {
  const today = startOfDay(school.clock.now())
  const grade = (id: number) => school.classes.filter(({ grade_id }) => grade_id === id)
  const exam = (classes: SchoolClass[], title: string, daysAgo: number, info: BySubject): Exam => ({
    school_id: SCHOOL_ID,
    grade_id: classes[0].grade_id,
    year: classes[0].year,
    title,
    examtime: today - daysAgo * DAY + 8 * HOUR,
    info,
    classes: classes.map(examClass),
    results: classes.flatMap(({ id, fromid }) =>
      studentsOf(school, id).map((student) => ({
        id: nextId(school),
        stucode: student.uniquecode,
        classcode: fromid,
        result: scoresOf(student, info, daysAgo),
      })),
    ),
  })
  const series = (grade_id: number, all: BySubject, lastDaysAgo: number) =>
    TITLES.map((title, round) => {
      const short = Object.fromEntries(Object.entries(all).filter(([key]) => key !== 'english'))
      const classes = grade(grade_id).slice(0, grade_id === THIRD && round === MISSED ? 1 : undefined)
      return exam(
        classes,
        title,
        lastDaysAgo + (TITLES.length - 1 - round) * 18,
        round === SHORT ? short : all,
      )
    })

  addScienceTeacher(school, grade(THIRD))
  const seventh = series(SEVENTH, JUNIOR, 3)
  // One student missed the last history exam.
  delete seventh[TITLES.length - 1].results[4].result.history
  const weekly = Array.from({ length: WEEKLY_TESTS }, (_, round) =>
    exam(grade(EIGHTH), `第${round + 1}次随堂测验`, 6 + (WEEKLY_TESTS - round) * 4, {
      maths: 50,
      english: 50,
    }),
  )
  return [...seventh, ...series(THIRD, PRIMARY, 5), ...weekly].sort((a, b) => b.examtime - a.examtime)
}
