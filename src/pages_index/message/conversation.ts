/** Shared by the pages about a conversation: its entry in the list, its settings, and its members. */
import type { App } from '@/app/app'
import { idOf } from '@/app/contact-book'
import { findStaff } from '@/common/contacts'
import { dueConfig, withDue } from '@/common/kept-config'
import { sameId } from '@/common/list'
import { succeeded, type Reply } from '@/lib/http'
import { split } from '@/lib/str'
import { toast } from '@/lib/uniapi'
import { isRecord, parse, toText } from '@/lib/utils'
import { $uStore, state, type MsgListEntry, type Open } from '@/store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** The member has cleared the history of this conversation. */
    'chat-cleared': [id: string]
  }
}

export const ownCode = () => toText(state.vuex_user.userInfo?.uniquecode)
export const isClassChat = (id: unknown) => toText(id).startsWith('cls')
export const isCustomGroup = (id: unknown) => /^\d+$/.test(toText(id))

export const findEntry = (id: unknown) => state.vuex_msglist.find((entry) => sameId(entry.id, id))

/** Changes a conversation's entry without moving it, and updates the badge on the tab. */
export function changeEntry(
  app: App,
  id: string,
  change: (entry: MsgListEntry) => Partial<MsgListEntry>,
): void {
  const list = state.vuex_msglist.map((entry) =>
    sameId(entry.id, id) ? { ...entry, ...change(entry) } : entry,
  )
  $uStore('vuex_msglist', list)
  app.getMsgnum()
}

export function removeEntry(app: App, id: unknown): void {
  const others = state.vuex_msglist.filter((entry) => !sameId(entry.id, id))
  app.sortMsgList(others, true)
}

const settings = () => parse<Open>(state.vuex_user.config, {})

export const isPinned = (id: unknown) => split(settings().top).includes(toText(id))
export const publicClass = () => idOf(settings().public)

/** Stores the chat settings from a reply, or toasts why they were refused. */
export function takeSettings(app: App, reply: Reply<Open>): void {
  if (!succeeded(reply) || !isRecord(reply.data)) return toast(reply.msg)
  $uStore('vuex_user.config', withDue(reply.data, dueConfig()))
  app.sortMsgList()
}

/** Adds the school to a name. For bureau staff, who are in contact with many schools. */
export function withSchool(name: string, code: unknown): string {
  if (state.vuex_user.port !== 'bureau') return name
  const school = toText(findStaff(code)?.school_name)
  return name.includes(school) ? name : `${name}(${school})`
}

/** The guardians of a student who can be called, with their relation to the student. */
export function getStuPar(code: unknown): { fromid: string; username: string; mobile: string }[] {
  const { stumem = [], parmem = [] } = state.vuex_contact
  const student = stumem.find(({ fromid }) => sameId(fromid, code))
  const places = [
    [student?.firstparent, student?.first_relation || '第一监护人'],
    [student?.secondparent, student?.second_relation || '第二监护人'],
  ]
  return places.flatMap(([id, relation]) => {
    const { fromid = '', username, mobile } = parmem.find(({ memid }) => sameId(idOf(id), memid)) ?? {}
    return username && mobile ? { fromid, username: `${username}(${relation})`, mobile } : []
  })
}
