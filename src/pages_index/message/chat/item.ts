/** A message in a chat, and how its content is interpreted. */
import { whole } from '@/app/conversations'
import { messageId } from '@/app/message-id'
import { readableName } from '@/common/shared-file'
import { iconOf } from '@/kit/file-picker/icons'
import { chatMsgType, FIELD_MARK, parseContent, readMedia } from '@/lib/chat-content'
import { getFileName, getFileSize, isFileType } from '@/lib/file'
import { empty, toText } from '@/lib/utils'
import type { Open } from '@/store'

export const UPLOAD_FAILED = -1

export type ChatItem = {
  /** The service's id; '' until the message is confirmed. */
  cid: string
  uuid: string
  /** The id of the conversation. */
  id: string
  type: string
  /** The member code of the sender. */
  send: string
  fromid: string
  username: string
  avatar: string
  content: string
  msg: number
  mine: boolean
  timestamp: number
  system: boolean
  /** For a system message about a refusal: the reason. */
  reason: string
  /** In percent, or `UPLOAD_FAILED`. Undefined once the file is uploaded. */
  upload?: number
  /** The local path of the member's own file. */
  path?: string
  read: boolean
  /** The people who have signed a notice or confirmed a mail, as a comma list. */
  reader: string
  readernum: number
  timeshow: boolean
  scrollid: string
}

export type Content = Pick<ChatItem, 'content' | 'msg'>

const isKind =
  ({ msg, tag }: { msg: number; tag: string }) =>
  (item: Content) =>
    item.msg === msg || item.content.startsWith(tag)

export const isNotice = isKind(chatMsgType.notice)
export const isMail = isKind(chatMsgType.mail)
export const isVoice = isKind(chatMsgType.voice)

export const isSending = ({ mine, cid, system, upload }: ChatItem) =>
  mine && !cid && !system && upload !== UPLOAD_FAILED

/** Converts a row from the service or the socket, so that every field has the right type. */
export function toItem(row: Open, id: string): ChatItem {
  const send = toText(row.send || row.fromid)
  const mine = !empty(row.mine)
  return {
    cid: messageId(row.cid),
    uuid: toText(row.uuid),
    id,
    type: toText(row.type),
    send,
    fromid: send,
    username: toText(row.nickname || row.username),
    avatar: toText(row.avatar),
    content: toText(row.content),
    msg: whole(row.msg) || chatMsgType.text.msg,
    mine,
    timestamp: whole(row.timestamp),
    system: !empty(row.system),
    reason: toText(row.reason),
    read: mine || !empty(row.read),
    reader: toText(row.reader),
    readernum: whole(row.readernum),
    timeshow: false,
    scrollid: '',
  }
}

const MEDIA = ['image', 'audio', 'video', 'voice', 'file'] as const

export type Medium = (typeof MEDIA)[number]

const BARE_ADDRESS = /^(\/|https?:\/\/)\S+$/

/** The medium that a message contains. Without a valid tag it is text, except the plain address of such a file. */
export function mediumOf({ content, msg }: Content): Medium | undefined {
  if (BARE_ADDRESS.test(content)) return MEDIA.find((medium) => chatMsgType[medium].msg === msg)
  return readMedia(content) ? MEDIA.find((medium) => content.startsWith(chatMsgType[medium].tag)) : undefined
}

/** The address of a medium, followed by the seconds of a voice message, or by a file's name, type and size. */
const fieldsOf = ({ content }: Content) => parseContent(content).split(FIELD_MARK)

export const getSrc = (item: Content) => fieldsOf(item)[0]
export const getDuration = (item: Content) => whole(fieldsOf(item)[1])

export function getFileinfo(item: Content) {
  const [url, name, , size = ''] = fieldsOf(item)
  return {
    url,
    name: readableName(name || (getFileName(url) || [])[1] || ''),
    // The size of a forwarded file is already formatted.
    size: /^\d+$/.test(size) ? getFileSize(size) : size,
    typeimage: iconOf({ url }),
  }
}

/** The decoded text, with names such as "[微笑]" instead of the emojis' pictures. */
export const getText = (content: string) => parseContent(content.replaceAll(chatMsgType.face.tag, '['))

/** "/n", or a web address, which may contain it. Before a Chinese character, the address has ended. */
const BREAK_OR_ADDRESS =
  /\/n|(?:(?:https?|ftps?):\/|www\.|\.(?:com|cn|net|org|edu|gov)\b)[\w.:-]*(?=\/)(?:(?!\/n[^\s!-~])[!-~])+/g

/** Splits a text at "/n", unless that is part of a web address. */
export function splitAtSlashN(text: string): string[] {
  const lines: string[] = []
  let start = 0
  for (const { 0: found, index } of text.matchAll(BREAK_OR_ADDRESS)) {
    if (found !== '/n') continue
    lines.push(text.slice(start, index))
    start = index + found.length
  }
  return [...lines, text.slice(start)]
}

function linesOf(text: string): string[] {
  if (/^(voice\(|img\[|audio\[|video\[|file\()/.test(text)) return [text]
  const mark = ['|', '<br>'].find((candidate) => text.includes(candidate))
  return mark ? text.split(mark) : splitAtSlashN(text)
}

/** The lines of a text, each split into text and emojis. */
export function getTextMulti({ content }: Content): string[][] {
  // Emojis are between two marks, and may be next to a "#".
  return linesOf(parseContent(content)).map((line) => line.split(/##(\/\S+?)##|##(?!#)/).filter(Boolean))
}

/** Whether a part is an emoji. Pictures on other hosts are shown as links: loading them would reveal who reads them. */
export const getEmoji = (segment: string) => /^\/[^/\\\s]\S*$/.test(segment) && isFileType(segment, 'image')
