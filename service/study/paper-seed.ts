import { GRADES, nextId, pdfOf, SUBJECTS, termAt, textOf } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { PAPER_TYPES, type Paper } from './papers.ts'

const YEARS = 12
const PROVINCES = ['安徽省', '黑龙江省', '江苏省', '内蒙古自治区', '浙江省']

/** Exam papers: one a year for each of the three main subjects, newest first. */
export function seedPapers(school: School): Paper[] {
  const lastYear = Number.parseInt(termAt(school.clock.now()).year) - 1

  const paper = (age: number, subject_id: number): Paper => {
    const id = nextId(school)
    const year = String(lastYear - age)
    const grade_id = [8, 8, 9, 10][age % 4]
    const type = PAPER_TYPES[age % PAPER_TYPES.length]
    const province = PROVINCES[(age + subject_id) % PROVINCES.length]
    const name = `${textOf(GRADES, grade_id)}${textOf(SUBJECTS, subject_id)}${type.text}`
    const file = (kind: string, lines: string[]) =>
      school.files.put(`/uploads/file/${kind}${id}.pdf`, () => pdfOf([lines]))
    const questions = file('paper', [`Test paper ${year}`, 'Time: 120 minutes', 'Full marks: 150'])
    const answers = file('answers', [`Answers ${year}`, '1-5  B A D C A', '6-10  C C B D A'])
    const lacksAnswers = age === 0 && subject_id === 3
    return {
      ...{ id, subject_id, grade_id, province, year, type: type.value },
      title: `${year}年${province}${name}试卷`,
      paperfile: `${questions},${name}试题`,
      answerfile: lacksAnswers ? '' : `${answers},参考答案`,
    }
  }

  return Array.from({ length: YEARS }, (_, age) => [1, 2, 3].map((subject) => paper(age, subject))).flat()
}
