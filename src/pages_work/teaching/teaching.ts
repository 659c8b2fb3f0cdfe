import { classChoices, gradeChoices, subjectChoices, type Choice } from '@/common/choices'
import { semesterList, type EvaluateResource } from '@/common/evaluation/records'
import { hasContent, KINDS, resourceHtml, type Resource } from '@/common/resource'
import { empty } from '@/lib/utils'
import { state, type Loose } from '@/store'

/** Projects and items with these names have their own pages. */
export const [PREPARATION, CLASSROOM, HOMEWORK] = ['备课', '课堂教学', '作业']

export type Teacher = { mem_id: Loose; memname: string }

/** A record. `student` contains how many students of each class have submitted the task, `total` how many had to. */
export type MenuRow = EvaluateResource & {
  student?: Record<string, { total?: Loose }> | { total?: Loose }[]
  total?: Loose
}

export const ALL_SEMESTERS = '-1'
export const typeArr = [{ value: ALL_SEMESTERS, text: '全部' }, ...semesterList]
export const ALL_GROUPS = '1,2,3'

/** The form for evidence under this name. */
export const formOf = (name: string) => ([PREPARATION, CLASSROOM].includes(name) ? 'lessonAdd' : 'addother')

export const isTakenOver = ({ plan_id, homeworkid }: EvaluateResource) =>
  !empty(plan_id) || !empty(homeworkid)

/** Whether the record is shown as a list of prepared resources. */
export const showsPlan = (name: string | undefined, { plan_id }: EvaluateResource) =>
  name === CLASSROOM && !empty(plan_id)

export const planQuery = ({ id, plan_id, planres_ids }: EvaluateResource) => ({
  plan_id,
  ...(planres_ids && { planres_ids }),
  id,
})

/** The fields of an item's form, or the message if they aren't valid. */
export function readItem({
  name,
  scores,
}: {
  name: string
  scores: string
}): string | { name: string; scores: number } {
  if (empty(name)) return '标题不可为空'
  const whole = parseInt(scores, 10)
  if (!scores.trim() || whole === 0) return '分数不可为空'
  return Number.isNaN(whole) ? '分数需为整数' : { name, scores: whole }
}

/** The query for the pages with one teacher's records. */
export type TeacherQuery = Partial<
  Record<'title' | 'name' | 'evaluate' | 'school_id' | 'mem_id' | 'grade_id' | 'subject_id', string>
>

export const titleOf = ({ title, name }: TeacherQuery, otherwise = '') =>
  (title || otherwise) + (name ? `(${name})` : '')

export function menuQuery(
  { evaluate, school_id, mem_id, grade_id, subject_id }: TeacherQuery,
  title: string,
  semester: string,
) {
  return {
    bureau: state.vuex_user.school?.id,
    ...{ evaluate, school_id, mem_id },
    ...(grade_id && { grade_id }),
    ...(subject_id && { subject_id }),
    ...(title && { title }),
    ...(semester && semester !== ALL_SEMESTERS && { semester }),
  }
}

/** How many students have submitted; undefined if none. */
export function submissionsOf({ student, total }: MenuRow) {
  const entries = Object.values(student ?? {})
  if (!entries.length) return undefined
  const submitted = entries.reduce((sum, entry) => sum + (Number(entry.total) || 0), 0)
  const all = Number(total) || 0
  return { submitted, total: all, rate: all && Math.trunc((submitted * 100) / all) }
}

/**
 * The query for a search text: if it is the name of a grade, class or subject, filters by that; otherwise searches
 * texts.
 */
export function searchField(text: string): Record<string, Loose> {
  const vocabularies: [string, Choice[]][] = [
    ['grade_id', gradeChoices()],
    ['classids', classChoices()],
    ['subject_id', subjectChoices()],
  ]
  if (!text) return {}
  for (const [field, choices] of vocabularies) {
    const match = choices.find((choice) => choice.text === text)
    if (match) return { [field]: match.value }
  }
  return { describtion: text }
}

/** Resources without a group get no tag here, while a card would assume the lesson itself. */
export const withGroups = (resource: Resource): Resource => ({
  ...resource,
  res_group: resource.res_group || '0',
})

const blocksOf = (resource: Resource) =>
  KINDS.filter((kind) => hasContent(resource, kind)).map(({ field }) =>
    resourceHtml([{ describtion: resource.describtion, [field]: resource[field] }]),
  )

/** The HTML for a preview: all contents of several resources, or the last content of a single one. */
export const previewHtml = (data: Resource | Resource[]): string =>
  Array.isArray(data) ? data.flatMap(blocksOf).join('') : (blocksOf(data).pop() ?? '')
