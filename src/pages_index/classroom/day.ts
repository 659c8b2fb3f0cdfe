/*
 * Turns the rows of a classroom's day into what is shown or passed on: labels, colours, counts,
 * titles and joined ids. The functions work on their arguments alone, except that `allSubjects`,
 * and through it `topicTitle`, reads the member's subjects from the store.
 */
import type { Choice } from '@/common/choices'
import { sameId } from '@/common/list'
import type { Resource } from '@/common/resource'
import { unique } from '@/lib/arr'
import { toText } from '@/lib/utils'
import { state, type Loose } from '@/store'

export type DayClass = { classname?: string; classid?: Loose; uniquecode?: string; tmppwd?: Loose }
export type DayNotice = { id: Loose; title?: string; content?: string; type?: Loose }
export type Topic = {
  id: Loose
  mid?: string
  type?: Loose
  typetext?: string
  subject_id?: Loose
  title?: string
}
export type ParentEntry = { hits?: Loose; suggest?: string; suggester?: string }
export type Keyword = [label: string, key: Loose]

const NOTICE_TYPES = [
  { text: '班级通知', color: '#1AB394' },
  { text: '年级通知', color: '#F8AC59' },
  { text: '全校通知', color: '#ED5565' },
  { text: '教学通知', color: '#1AB394' },
]

/** The colours of lessons, by `reskey`. */
const LESSON_COLORS = ['#5784F7', '#FF8D1A', '#FFC300', '#43CF7C', '#00BAAD', '#7948EA']

/**
 * The type is an index, so 2 gives 全校通知. A missing or unknown type falls back to the first entry.
 */
export const noticeType = ({ type }: DayNotice) => NOTICE_TYPES[Number(type)] ?? NOTICE_TYPES[0]

/**
 * Without keywords there is neither text nor colour. With them, an unknown `reskey` gives an empty
 * text, and a colour only if it is an index of `LESSON_COLORS`.
 */
export function lessonTag({ reskey }: Resource, keywords?: Keyword[]): { text: string; color?: string } {
  if (!keywords) return { text: '' }
  return {
    text: keywords.find(([, key]) => sameId(key, reskey))?.[0] ?? '',
    color: LESSON_COLORS[Number(reskey)],
  }
}

/** How many parents like the day, and the member's own suggestion. */
export function parentWords(entries: ParentEntry[] = [], member: string) {
  const own = entries.find(({ suggester }) => suggester === member)
  // Takes the first positive number rather than a sum. Missing `hits` become NaN, which fails the
  // comparison and is skipped.
  const coursehits = entries.map(({ hits }) => Number(hits)).find((hits) => hits > 0) ?? 0
  return { coursehits, suggest: own?.suggest ?? '' }
}

/** The subjects in the dictionary's order, without duplicates. */
export const allSubjects = (): Choice[] =>
  unique(
    (state.vuex_user.subject ?? []).map(({ value, text }) => ({ value: Number(value), text: toText(text) })),
    'value',
  )

/** The ids of all rows that belong to a lesson: if it has several contents, it is stored in several rows. */
export function lessonIds(lesson: Resource, ofSubject: Resource[]): string {
  const fields = ['grade_id', 'subject_id', 'mem_id', 'describtion'] as const
  // Compared as text, because ids come as numbers or strings: 8 and '8' are the same grade.
  const parts = ofSubject.filter((other) =>
    fields.every((field) => toText(other[field]) === toText(lesson[field])),
  )
  // If no row matches, for example in an empty list, the lesson's own id is used.
  return parts.map(({ id }) => id).join() || toText(lesson.id)
}

export function topicTitle({ typetext = '', subject_id, title = '' }: Topic): string {
  const subject = allSubjects().find(({ value }) => sameId(value, subject_id))
  // Only the last two characters of the type are shown: '专题讨论' with the subject 物理 and the title
  // '力' gives 【讨论·物理】力. An unknown subject is left out together with its dot.
  return `【${typetext.slice(-2)}${subject ? `·${subject.text}` : ''}】${title}`
}
