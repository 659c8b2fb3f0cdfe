/** The rows of the list of conversations, and their menu. */
import { isStaff } from '@/app/contact-book'
import { toText } from '@/lib/utils'
import type { MsgListEntry } from '@/store'
import { isClassChat, isCustomGroup, isPinned, ownCode, publicClass, withSchool } from './conversation'

const mayBePublic = (id: unknown) => isClassChat(id) && isStaff(ownCode())
const getPublic = (id: unknown) => mayBePublic(id) && publicClass() === id

export function getchattitle({ id, fromid, username }: MsgListEntry): string {
  return withSchool(toText(username), fromid) + (getPublic(id) ? '【公开】' : '')
}

export function menuOf({ id = '' }: MsgListEntry): { flag: string; title: string }[] {
  return [
    { flag: 'public', title: '公开聊天', isOffered: mayBePublic(id) && !getPublic(id) },
    { flag: 'nopublic', title: '取消公开', isOffered: getPublic(id) },
    { flag: 'top', title: '消息置顶', isOffered: !isPinned(id) },
    { flag: 'notop', title: '取消置顶', isOffered: isPinned(id) },
    { flag: 'delchat', title: '删除聊天', isOffered: /^(usr|stu|par)/.test(id) || isCustomGroup(id) },
  ].flatMap(({ isOffered, ...entry }) => (isOffered ? entry : []))
}
