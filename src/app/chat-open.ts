import type { ComponentPublicInstance } from 'vue'
import { toast } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import type { NavigateOptions } from '@/runtime/pages'
import { $uStore, state, type ContactMember, type MsgListEntry, type Open } from '@/store'
import { CHAT_PAGE } from './mixin-apppush'

const MOST_AVATARS = 9

/**
 * Opens the chat with a person or group, or from a list of conversations. If there is none, toasts why and returns
 * false.
 */
export function openChat(
  page: ComponentPublicInstance,
  record: Open,
  options: NavigateOptions = {},
): boolean {
  const target = page.$app.getChatTo(record)
  if (!target || empty(state.vuex_chat.mine)) {
    toast('没有聊天对象')
    return false
  }
  $uStore('vuex_chat.to', target)
  // Pass the essential fields in the query, which survives a reload, unlike the record in the store.
  const { id, username } = target
  page.go(CHAT_PAGE, { ...options, query: { ...options.query, id, username } })
  return true
}

/** Opens a person's page: as a member of the group `gid`, or as a guardian of the student `stuid`. */
export function openContact(page: ComponentPublicInstance, mid: string, gid = '', stuid = ''): void {
  if (/^(usr|stu|par)/.test(mid)) page.go('/pages_index/contact/detail', { query: { mid, gid, stuid } })
}

/** The pictures that a group's avatar is composed of. */
export function avatarsOf(members: Pick<ContactMember, 'avatar'>[], fallback: string): string[] {
  const avatars = members.flatMap(({ avatar }) => avatar || []).slice(0, MOST_AVATARS)
  return avatars.length ? avatars : [fallback]
}

export const findGroup = (id: unknown) => state.vuex_group.find(({ fromid }) => toText(fromid) === toText(id))

export function conversationAvatars(entry: MsgListEntry, fallback: string): string[] {
  // Conversations that were just created by a message have no `fromid` yet.
  const group = () => findGroup(entry.fromid || entry.id)
  return avatarsOf(entry.type === 'group' ? (group()?.teleList ?? []) : [entry], fallback)
}
