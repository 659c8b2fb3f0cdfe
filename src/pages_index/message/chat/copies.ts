/** The menu of a message, and the list of messages to forward. */
import { describeMessage } from '@/app/chat-kinds'
import { whole } from '@/app/conversations'
import { messageId } from '@/app/message-id'
import { chatMsgType } from '@/lib/chat-content'
import { isRecord, toText } from '@/lib/utils'
import type { Open } from '@/store'
import { getFileinfo, getText, mediumOf, type ChatItem } from './item'

export const MOST_COPIES = 20

/** In seconds. How long a message can be recalled. */
export const REVOKE_TIME = { group: 86400, friend: 180 }

const MENU = [
  { flag: 'revoke', title: '撤回' },
  { flag: 'save', title: '保存' },
  { flag: 'share', title: '分享' },
  { flag: 'copy', title: '复制' },
  { flag: 'muti', title: '多选' },
]

const { code, packet, face } = chatMsgType
const PLACEHOLDERS = new Map<string, string>([code, packet].map(({ word, label }) => [word, label]))

export type CopyItem = {
  /** Missing in the entry that was copied last. */
  cid?: string
  msg: number
  content: string
  msgtext: string
  type: string
  text: string
}

export function menuFor(item: ChatItem, type: 'group' | 'friend', isHeader: boolean, now: number) {
  // The service has refused this message, so it can only be copied.
  if (!item.cid) return MENU.filter(({ flag }) => flag === 'copy')
  const mayRevoke = (item.mine || (type === 'group' && isHeader)) && now - item.timestamp < REVOKE_TIME[type]
  const hasFile = Boolean(mediumOf(item))
  const offered: Record<string, boolean | undefined> = { revoke: mayRevoke, save: hasFile, share: hasFile }
  return MENU.filter(({ flag }) => offered[flag] ?? true)
}

/** The message if sharing has failed; '' if the user has just closed the share sheet. */
export function shareFailureText(failure: unknown): string {
  const { detail, errMsg }: Open = isRecord(failure) ? failure : {}
  if (toText(detail || errMsg).includes('没有找到合适的分享应用')) return '未安装微信'
  return toText(detail) || '转发失败'
}

/** A message for the list. `media` is the result of the App's `getMedia`. */
export function copyOf(item: ChatItem, media: string | string[]): CopyItem {
  const { content, msg } = item
  const { label } = describeMessage(content, msg, item)
  const { word: type } = describeMessage(content, 1, item)
  const isMedium = ['image', 'audio', 'video'].includes(type)
  const shown = isMedium ? String(media) : type === 'file' ? getFileinfo(item).name : PLACEHOLDERS.get(type)
  const [, tag, typed = content] = /^(notice|email)\[([^]*)\]$/.exec(content) ?? []
  // Emojis keep their tags, so that they are still emojis when the text is pasted, changed and sent.
  const text = shown || (type === face.word ? typed : getText(content))
  return {
    msg,
    content: tag === 'email' ? typed : content,
    msgtext: label === content ? '' : label,
    type,
    text,
  }
}

/** What the list shows of an entry besides its label. The address of a sound or video isn't useful. */
export function shownText({ type, text }: CopyItem): string {
  const seconds = type === 'audio' && text.split(',')[1]
  if (seconds) return `${seconds}"`
  if (type === 'audio' || type === 'video') return ''
  return type === face.word ? getText(text) : text
}

export function readCopy({ cid, msg, content, msgtext, type, text }: Open): CopyItem {
  const texts = { content: toText(content), msgtext: toText(msgtext), type: toText(type), text: toText(text) }
  return { cid: messageId(cid) || undefined, msg: whole(msg), ...texts }
}

export function isSameCopy(a: CopyItem, b: CopyItem): boolean {
  return (a.content === b.content && a.msg === b.msg) || (a.cid !== undefined && a.cid === b.cid)
}

/**
 * Adds an entry at the top of the list. It replaces the same message, and if it was copied, also the one copied before.
 */
export function withCopy(list: CopyItem[], entry: CopyItem): CopyItem[] {
  return [entry, ...list.filter((other) => !isSameCopy(other, entry) && (entry.cid || other.cid))]
}
