import { differs } from '@/common/articles/draft'
import { getAttachData } from '@/common/attachments'
import { classChoices, gradeChoices, subjectChoices, type Choice } from '@/common/choices'
import { chosen, YEAR_RULES } from '@/common/editing'
import { codesOf, hasContent, KINDS, linksOf, type FileField, type Resource } from '@/common/resource'
import { timeText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { storedItems, writeImageData } from '@/kit/attach/text'
import { required } from '@/kit/forms/rules'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'

/** The categories of resources. */
export type Keywords = [label: string, code: Loose][]

export const CATEGORIES = ['导案', '教案', '学案', '拓展', '试题'].map((text, index) => ({
  value: index + 1,
  text,
}))

export const RULES = {
  year: YEAR_RULES,
  describtion: required('描述不能为空'),
  grade_id: chosen('年级不能为空'),
  subject_id: chosen('学科不能为空'),
  res_group: required('分组不能为空'),
}

const AFTER_CLASS = 3

/**
 * The query for a search text: if it is the name of a grade, class or subject, filters by that; otherwise searches
 * descriptions.
 */
export function searchField(search: string): object {
  if (!search) return {}
  const filters: Record<string, Choice[]> = {
    grade_id: gradeChoices(),
    classids: classChoices(),
    subject_id: subjectChoices(),
  }
  for (const [field, choices] of Object.entries(filters)) {
    const named = choices.find(({ text }) => text === search)
    if (named) return { [field]: named.value }
  }
  return { describtion: search }
}

/** The category that belongs to the selected groups. */
export function categoryFor(groups: number[], category: number): number {
  const highest = Math.max(...groups)
  if (!groups.length || (highest === AFTER_CLASS && category > AFTER_CLASS)) return category
  return groups.length === 1 ? highest : Math.max(highest, category)
}

export const withKind = (type: unknown, ...codes: number[]) =>
  [...new Set([...codesOf(toText(type) || '0'), ...codes])].sort((a, b) => a - b).join()

const isChosen = ({ type }: Resource, { value }: (typeof KINDS)[number]) =>
  codesOf(type || '0').includes(value)

/** Kinds with content that aren't selected, so that their content wouldn't be published. */
export const unchosenKinds = (resource: Resource) =>
  KINDS.filter((kind) => !isChosen(resource, kind) && hasContent(resource, kind))

/** The message if a resource would be empty, since only selected kinds are published. A quotation has no field here. */
export function emptyKinds(resource: Resource): string {
  const kinds = KINDS.filter((kind) => isChosen(resource, kind))
  return !kinds.length || kinds.some((kind) => hasContent(resource, kind))
    ? ''
    : `${kinds.map(({ text }) => text).join('、')}还没有内容`
}

/** The form's values for a stored resource. All kinds with content are selected, whatever `type` says. */
export function formOf(record: Resource) {
  const res_group = toText(record.res_group) || '2'
  return {
    year: '',
    plan_id: '' as Loose,
    grade_id: '' as Loose,
    subject_id: '' as Loose,
    describtion: '',
    classids: '',
    doc: '',
    ...record,
    semester: Number(record.semester) || 0,
    type: withKind(
      record.type,
      ...KINDS.filter((kind) => hasContent(record, kind)).map(({ value }) => value),
    ),
    res_group,
    reskey: Number(record.reskey) || Math.max(...codesOf(res_group)),
    web: Object.fromEntries(linksOf(record.web)) as Record<string, unknown>,
    starttime: timeText(record.starttime),
    endtime: timeText(record.endtime),
  }
}

/** Whether a stored resource is the one that was sent. In a chapter, it has the chapter's year and volume. */
export function isSameResource(row: Resource, { year, semester, ...sent }: Resource): boolean {
  const plan_id = Number(sent.plan_id)
  return !differs(
    { ...sent, plan_id, ...(!plan_id && { year, semester }) },
    { ...row, starttime: timeText(row.starttime), endtime: timeText(row.endtime) },
  )
}

export function storedFiles(field: FileField, list: AttachItem[]): string {
  if (!storedItems(list).length) return ''
  return field === 'image' ? writeImageData(list) : getAttachData(list)
}

/** The valid links as JSON text, and the number of invalid ones. Empty rows are ignored. */
export function storedLinks(
  web: unknown,
  getUrl: (text: string) => string,
): { text: string; removed: number } {
  const written = linksOf(web).filter(([title, address]) => title || address)
  const links = written.map(([title, address]) => [title, getUrl(address)]).filter(([, address]) => address)
  return {
    text: links.length ? JSON.stringify(Object.fromEntries(links)) : '',
    removed: written.length - links.length,
  }
}
