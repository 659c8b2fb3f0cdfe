import { subjectChoices, type Choice } from '@/common/choices'
import { sameId } from '@/common/list'
import { go } from '@/lib/uniapi'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'

export type Topic = {
  id?: Loose
  type?: Loose
  typetext?: string
  /** The id of the type above, if there is one. */
  pid?: Loose
  pidtext?: string
  title?: string
  /** Comma lists: of ids in a list's row, of texts in a single record. */
  grade_id?: Loose
  subject_id?: Loose
  classids?: string
  question?: string
  answer?: string
  analysis?: string
  /** The memory test of a recitation. */
  reading?: string
  date?: Loose
  end_time?: Loose
  create_time?: Loose
  /** The author's code. */
  mid?: string
}

export type TopicType = { id: Loose; datavalue?: string; name?: string }

export const RECITATION = 2
const THINKING = 3

export const FIELDS = ['question', 'answer', 'analysis'] as const

export const tabsOf = (...names: string[]) => names.map((name, value) => ({ value, name }))

/** The school's types, beginning with "全部"; empty until they are loaded. */
export function getTypes(types: TopicType[]): (Choice & { name?: string })[] {
  const choices = types.map(({ id, datavalue = '', name }) => ({ value: Number(id), text: datavalue, name }))
  return choices.length
    ? [{ value: 0, text: '全部', name: '全部' }, ...choices.sort((a, b) => a.value - b.value)]
    : []
}

/** Removes the entities with which the service indents types. */
export const cleanTypes = (types: Choice[]) =>
  types.map((type) => ({
    ...type,
    text: type.text.replaceAll('&nbsp;&nbsp;', '--').replaceAll('&nbsp;', ''),
  }))

export function getTodayType({ type, typetext = '', subject_id }: Topic): { mark: string; label: string } {
  if (![RECITATION, THINKING].includes(Number(type))) return { mark: typetext, label: typetext }
  const subject = subjectChoices().find(({ value }) => sameId(value, subject_id))
  return { mark: typetext ? typetext.charAt(2) : '评', label: subject?.text ?? typetext }
}

/** The ids for a comma list of texts; 0 if none is found. */
export function idsOfTexts(choices: Choice[], texts: unknown): Loose {
  const named = choices.filter(({ text }) => toText(texts).split(',').includes(text))
  return named.map(({ value }) => value).join() || 0
}

/** Opens a page in this folder, and passes the types to it. */
export function openWithTypes(route: string, query: object, types: Choice[], events = {}) {
  go(route, {
    query: { ...query },
    events,
    success: ({ eventChannel }) => types.length && eventChannel.emit('todayTypes', types),
  })
}
