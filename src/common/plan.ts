// Lesson plans: their record, their types and the choices of their forms.
import { gradeChoices, subjectChoices, subjectsOfStages, textOf, type Choice } from './choices'
import { codesOf } from './resource'
import { listIn } from './stored'
import { unique } from '@/lib/rows'
import type { Paged } from '@/lib/http'
import { empty, toText } from '@/lib/utils'
import { state, type Loose } from '@/store'

/** A chapter of a teacher's lesson plan. */
export type Plan = {
  id?: Loose
  plan_name?: string
  type?: Loose
  year?: string
  semester?: Loose
  grade_id?: Loose
  subject_id?: Loose
  version_id?: Loose
  title_id?: Loose
  titlename?: string
  status?: Loose
  rate?: Loose
  update_time?: Loose
  /** The id of the evaluation record that it was copied to. */
  resourceid?: Loose
}

type Pairs = [text: string, code: Loose][]

export type PlanList = Paged<Plan> & {
  yearArr?: string[]
  typeArr?: Pairs
  keywords?: Pairs
  evaluate?: Loose
}

export type PlanType = Choice & { color?: string }

const TYPE_COLORS = ['#1ab394', '#1c84c6', '#f8ac59', '#f8ac59', '#ed5565', '#ed5565']

export const typesOf = (pairs: Pairs): PlanType[] =>
  listIn(pairs)
    .filter(Array.isArray)
    .map(([text, code]) => ({ value: Number(code), text, color: TYPE_COLORS[Number(code) - 1] }))

export const PLAN_TYPES = typesOf(
  ['章节', '单元', '月考', '期中', '期末', '专题'].map((text, index) => [text, index + 1]),
)

/** Textbook editions, newest first, limited to those for the subject and grade if these are given. */
export function versionChoices(subject?: Loose, grade?: Loose): Choice[] {
  const fits = (ids: unknown, id?: Loose) => empty(id) || codesOf(ids).includes(Number(id))
  const choices = (state.vuex_user.version ?? [])
    .filter(({ subject_ids, grade_ids }) => fits(subject_ids, subject) && fits(grade_ids, grade))
    .map(({ version_id, version_name }) => ({ value: Number(version_id), text: toText(version_name) }))
  return unique(choices, 'value').sort((a, b) => b.value - a.value)
}

/** All subjects; in a school only those of its stages. */
export function schoolSubjects(): Choice[] {
  const { school, port } = state.vuex_user
  return subjectsOfStages(!empty(school?.id) && port === 'school' ? school?.stage : '')
}

export function getInfo({ grade_id, subject_id, version_id, semester }: Plan): string[] {
  const names = [
    textOf(gradeChoices(), grade_id),
    textOf(subjectChoices(), subject_id),
    textOf(versionChoices(), version_id),
  ]
  return [...names.filter(Boolean), Number(semester) === 1 ? '下册' : '上册']
}

export type TextbookTitle = { title_id: Loose; title_name: string; module_id: Loose; module_name: string }

/** The entries of a textbook to choose from: lessons for type 1, units for type 2. */
export function titleChoices(titles: TextbookTitle[], type: Loose): Choice[] {
  const choices = titles.map(({ title_id, title_name, module_id, module_name }) =>
    Number(type) === 1
      ? { value: Number(title_id), text: `${module_name}/${title_name}` }
      : { value: Number(module_id), text: module_name },
  )
  return unique(choices, 'value')
}
