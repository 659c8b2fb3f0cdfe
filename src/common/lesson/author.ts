// The member's own author record (`vuex_lecturer`), and the follows that it holds.
import { api } from '@/lib/api'
import { currentMember, succeeded, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import { $uStore, state, type Loose } from '@/store'
import { confirm } from '../dialogs'
import { once } from '../once'
import { entriesOf, type Author } from './record'

export interface Follow {
  lectureid: Loose
  /** The author id of the follower. */
  focusid: Loose
}

declare module '@/runtime/events' {
  interface GlobalEvents {
    'lecturer-focus': [follow: Follow]
    'lecturer-cancelFocus': [lectureid: Loose]
  }
}

export const ownAuthor = (): Author => state.vuex_lecturer

export const hasData = <Data>(reply?: Reply<Data>): reply is Reply<Data> & { data: Data } =>
  !!reply && succeeded(reply) && Boolean(reply.data)

export function changeOwnAuthor(changes: Author): void {
  if (!empty(ownAuthor())) $uStore('vuex_lecturer', { ...ownAuthor(), ...changes })
}

/** Loads the record into the store. */
export async function getLecturer(): Promise<Reply<Author>> {
  const id = currentMember()
  if (!id) return {}
  const reply = await api.lecturerView<Author>({ id })
  if (id !== currentMember()) return {}
  if (hasData(reply)) $uStore('vuex_lecturer', reply.data)
  return reply
}

/** The member's author record. It isn't kept in storage, so it is loaded again after a sign-in or a reload. */
export async function ensureLecturer(): Promise<Reply<Author>> {
  return empty(ownAuthor()) ? getLecturer() : { status: 200, data: ownAuthor() }
}

/** For `openForm`: the form opens with the record from the store, if it is there. */
export const storedAuthor = () => ({
  row: empty(ownAuthor()) ? undefined : ownAuthor(),
  read: getLecturer,
})

/** Saves fields of the profile on the service, then in the store. */
export async function saveProfile(id: Loose, changes: Author): Promise<Reply> {
  const reply = await api.lecturerUpdate({ id, ...changes })
  if (hasData(reply)) changeOwnAuthor(changes)
  return reply
}

export function warnWithoutAuthor(id: Loose): void {
  if (empty(id)) toast('微课作者不存在')
}

export const getFocus = (lectureid?: Loose) => entriesOf(ownAuthor().focus).includes(toText(lectureid))

/** Returns undefined if it failed, or while the member's own author record isn't loaded. */
export async function follow(lectureid?: Loose): Promise<Follow | undefined> {
  const memcode = currentMember()
  if (!memcode || !lectureid) return undefined
  const reply = await once(`follow ${lectureid}`, () => api.lecturerFocus<Loose>({ id: lectureid, memcode }))
  toast(reply?.msg)
  const focusid = ownAuthor().id
  if (!reply || !succeeded(reply) || !focusid) return undefined
  changeOwnAuthor({ focus: reply.data })
  return { lectureid, focusid }
}

/** Asks for confirmation. Returns whether the author is no longer followed. */
export async function unfollow(lectureid?: Loose): Promise<boolean> {
  const memcode = currentMember()
  if (!memcode || !lectureid || !(await confirm('不再关注吗?'))) return false
  const reply = await once(`follow ${lectureid}`, () =>
    api.lecturerCancelFocus<Loose>({ id: lectureid, memcode }),
  )
  if (!reply) return false
  toast(succeeded(reply) ? '取消关注' : reply.msg)
  if (succeeded(reply)) changeOwnAuthor({ focus: reply.data || '' })
  return succeeded(reply)
}
