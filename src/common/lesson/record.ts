/** Lessons and their authors: records, states and the texts for them. */
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'

export const AUTHOR = { inReview: 0, suspended: 1, banned: 2, active: 3 }
export const LESSON = { inReview: 0, appealed: 1, rejected: 2, live: 3 }

export type Author = {
  id?: Loose
  nick?: string
  avatar?: string
  background?: string
  note?: string
  label?: string
  /** The ids of the followed authors, as a comma list. Only the member's own record has it. */
  focus?: Loose
  status?: Loose
  reason?: string
  appeal?: string
  looknum?: Loose
  collectnum?: Loose
  focusnum?: Loose
  /** Set if the signed-in member follows this author. */
  focusid?: Loose
}

export type Lesson = {
  /** The lesson's id. In favourites and history it is the id of that entry, and `lesson_id` is the lesson's. */
  id?: Loose
  lesson_id?: Loose
  url?: string
  video?: string
  poster?: string
  title?: string
  description?: string
  subject_id?: Loose
  label?: string
  groupname?: string
  /** Despite its name, 1 means submitted for publication, and an empty value means draft. */
  draft?: Loose
  status?: Loose
  topstatus?: Loose
  reason?: string
  appeal?: string
  looknum?: Loose
  collectnum?: Loose
  avatar?: string
  nick?: string
  lectureid?: Loose
  memcode?: string
  /** The ids of the member's watch record and favourite; empty if there is none. */
  lookid?: Loose
  collectid?: Loose
  focusid?: Loose
}

export interface LessonList {
  rows?: Lesson[]
  total?: Loose
  /** The author's albums. */
  groupes?: string[]
}

export const count = (value?: Loose) => Number(value) || 0

/** A count, shortened from ten thousand on, such as "1.2万", to fit beside others. */
export function countText(value?: Loose): string {
  const number = count(value)
  return number < 10_000 ? `${number}` : `${Math.floor(number / 1000) / 10}万`
}

export const statusOf = ({ status }: Author | Lesson) => count(status)
export const isActive = (author: Author) => statusOf(author) === AUTHOR.active
export const isLive = (lesson: Lesson) => statusOf(lesson) === LESSON.live

/** Whether others can see the lesson. A draft that was published before keeps its status, but is hidden. */
export const isPublic = (lesson: Lesson) => isLive(lesson) && !empty(lesson.draft)

/** The entries of a comma list, such as tags or followed ids. */
export const entriesOf = (list?: Loose) => (empty(list) ? [] : toText(list).split(',').filter(Boolean))

export const withoutLastComma = (label: string) => label.replace(/,$/, '')

/** The lesson's id, also for a row of favourites or history; '' if it has none. */
export function lessonIdOf({ lesson_id, id }: Lesson): Loose {
  return [lesson_id, id].find((value) => !empty(value)) ?? ''
}

export function findLesson(list: Lesson[], lessonid?: Loose): Lesson | undefined {
  return empty(lessonid) ? undefined : list.find((row) => toText(lessonIdOf(row)) === toText(lessonid))
}

/** Why an author can't publish; '' if they can. */
export function getLecStatus(author: Author): string {
  const status = statusOf(author)
  if (status === AUTHOR.active) return ''
  if (status === AUTHOR.inReview) return '审核中'
  if (status === AUTHOR.suspended) return empty(author.reason) ? '禁闭中' : `因${author.reason}被禁闭`
  return empty(author.reason) ? '封杀中' : `因${author.reason}被封杀`
}

/** The badge on the cover of one's own lesson; '' if there is none. */
export function getStatus(lesson: Lesson): string {
  if (empty(lesson.draft)) return '草稿'
  if (isLive(lesson)) return empty(lesson.topstatus) ? '' : '置顶'
  return ['审核中', '申诉中', '未通过'][statusOf(lesson)] ?? ''
}

/** The state of a lesson's review, with the reason for a rejection. */
export function getReason(lesson: Lesson): string {
  const rejection = empty(lesson.reason) ? '未通过' : `未通过,${lesson.reason}`
  return ['审核中...', '申诉中...', rejection][statusOf(lesson)] ?? ''
}
