import { GRADES, pageOf, passes, SUBJECTS, text, textOf } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export interface Paper {
  id: number
  title: string
  subject_id: number
  grade_id: number
  type: number
  province: string
  year: string
  /** files as "url,name", joined by "|" */
  paperfile: string
  answerfile: string
}

export const PAPER_TYPES = ['期中', '期末', '月考'].map((text, index) => ({ value: index + 1, text }))

const FILTERS = ['type', 'province', 'year', 'grade_id'] as const

const valuesOf = <Field extends keyof Paper>(papers: Paper[], field: Field) => [
  ...new Set(papers.map((paper) => paper[field])),
]

/** The choices for filtering, limited to those that some paper has. */
function filtersOf(papers: Paper[]) {
  return {
    types: PAPER_TYPES.filter(({ value }) => valuesOf(papers, 'type').includes(value)),
    provinces: valuesOf(papers, 'province'),
    yeares: valuesOf(papers, 'year').sort().reverse(),
    grades: GRADES.filter(({ value }) => valuesOf(papers, 'grade_id').includes(value)).map(
      ({ value, text }) => ({ grade_id: value, grade_name: text }),
    ),
  }
}

export const schoolPapers: Family = {
  'GET /Course.Plan/schoolPaperList': {
    anyone: ({ params, school }) => {
      const { papers } = school.study
      const ofSubject = papers.filter(({ subject_id }) => passes(params.subject_id, subject_id))
      const rows = ofSubject
        .filter((paper) => FILTERS.every((field) => passes(params[field], paper[field])))
        .filter(({ title }) => title.includes(text(params.title).trim()))
      const subjectes = valuesOf(papers, 'subject_id').map((subject_id) => ({
        subject_id,
        subject_name: textOf(SUBJECTS, subject_id),
      }))
      return { ...pageOf(rows, params), subjectes, ...filtersOf(ofSubject) }
    },
  },
}
