/** One message of a chat, and how its content is read. */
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
  /** The service's id; '' until it has confirmed the message. */
  cid: string
  uuid: string
  /** The conversation. */
  id: string
  type: string
  /** The sender's member code, in both. */
  send: string
  fromid: string
  username: string
  avatar: string
  content: string
  msg: number
  mine: boolean
  timestamp: number
  system: boolean
  /** Of a system message about a refusal: why. */
  reason: string
  /** Percent, or `UPLOAD_FAILED`; absent once the file is uploaded. */
  upload?: number
  /** The local file of an own message. */
  path?: string
  read: boolean
  /** Comma list of those who signed a notice or confirmed a mail. */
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

/** A row from the service or the socket with every field in its type. */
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

/** What a message holds besides text. A content that fits no tag is text, unless it is the bare address of its kind. */
export function mediumOf({ content, msg }: Content): Medium | undefined {
  if (BARE_ADDRESS.test(content)) return MEDIA.find((medium) => chatMsgType[medium].msg === msg)
  return readMedia(content) ? MEDIA.find((medium) => content.startsWith(chatMsgType[medium].tag)) : undefined
}

/** The address of a medium, followed by a voice's seconds or a file's name, type and size. */
const fieldsOf = ({ content }: Content) => parseContent(content).split(FIELD_MARK)

export const getSrc = (item: Content) => fieldsOf(item)[0]
export const getDuration = (item: Content) => whole(fieldsOf(item)[1])

export function getFileinfo(item: Content) {
  const [url, name, , size = ''] = fieldsOf(item)
  return {
    url,
    name: readableName(name || (getFileName(url) || [])[1] || ''),
    // A relayed file brings its size formatted already.
    size: /^\d+$/.test(size) ? getFileSize(size) : size,
    typeimage: iconOf({ url }),
  }
}

const tidy = (decoded: string) =>
  decoded.replaceAll(FIELD_MARK + FIELD_MARK, FIELD_MARK).replace(/^##|##$/g, '')

/** The decoded content, with field marks around its faces. */
export const getText = (content: string) => tidy(parseContent(content))

/** Splits at "/n", except where that belongs to a web address. */
export function splitAtSlashN(text: string): string[] {
  const lines: string[] = []
  let start = 0
  for (const { 0: found, index } of text.matchAll(/(?:https?|ftps?):\/\/[!-~]+|\/n/g)) {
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

/** The lines of a text, each as its pieces of text and its faces. */
export function getTextMulti({ content }: Content): string[][] {
  return linesOf(parseContent(content)).map((line) => tidy(line).split(FIELD_MARK))
}

/** A picture on another host stays a link: showing it would tell that host who read the message. */
export const getEmoji = (segment: string) => /^\/[^/\\\s]\S*$/.test(segment) && isFileType(segment, 'image')
