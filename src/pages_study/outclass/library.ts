// The library of titles shared by all schools, and who can see shared lessons.
import { sameId } from '@/common/list'
import { unique } from '@/lib/arr'
import { empty, isRecord, toText } from '@/lib/utils'
import { state, type Loose, type Open } from '@/store'
import type { CourseRow } from '../course-row'
import type { Entry } from '../entry'
import { shortName } from '../filter'
import type { Reactions } from '../reactions'

/** The data about a module's titles that is passed to the page of one of them. */
export type ListedTitle = { title_id: Loose; title_name?: string; create_time?: Loose }

export type TitleRow = ListedTitle & { module_name?: string; topic_type?: Loose; topic_id?: Loose }

export type TitleRecord = Reactions & {
  title_name?: string
  school_name?: string
  create_time?: Loose
  list?: Entry[]
}

/** The id of the platform's own school, whose courses everybody can open. */
const PLATFORM_SCHOOL = 1

const TOPIC_PAGES: Record<string, string | undefined> = { 7: 'detail2', 17: 'detail3' }

export function pageOfTitle({ topic_type, topic_id }: TitleRow): string | undefined {
  if (sameId(topic_type, 1)) return 'detail'
  return sameId(topic_type, 0) ? TOPIC_PAGES[toText(topic_id)] : undefined
}

const recordsOf = (list: unknown): Open[] =>
  list && typeof list === 'object' ? Object.values(list).filter(isRecord) : []

/** The subjects that the school has selected for the library; by default all. */
export function outSubjects(): { value: string; name: string }[] {
  const { unitconfig, subject } = state.vuex_user
  const setting = Object.values(unitconfig ?? {})
    .flatMap(recordsOf)
    .find(({ name }) => name === 'out_subjectids')
  const chosen = recordsOf(setting?.dataes).map(({ subject_id, subject_name }) => ({
    value: subject_id,
    text: subject_name,
  }))
  return (chosen.length ? chosen : unique(subject ?? [], 'text'))
    .filter(({ text }) => text !== '政治')
    .map(({ value, text }) => ({ value: toText(value), name: text === '英语' ? '外语' : shortName(text) }))
}

/** Whether the teachers of a shared lesson are shown: one must be from the member's school or the platform's. */
export function getView({ sub }: CourseRow): boolean {
  if (!sub?.length) return true
  const member = state.vuex_user.userInfo
  return (
    !empty(member) &&
    sub.some(({ school_id }) => sameId(school_id, PLATFORM_SCHOOL) || sameId(school_id, member?.school_id))
  )
}
