/** Creates messages from typed, chosen or copied content. */
import { encodeName } from '@/app/chat-files'
import { chatMsgType, faceMap } from '@/lib/chat-content'
import { trim } from '@/lib/str'
import { toText } from '@/lib/utils'
import { splitAtSlashN, type Content } from './item'

export type ComposeMode = '' | 'notice' | 'email'

const RECEIPT_WORDS = ['收到', '确认', '已签', '签收', '知道', '了解', '好的']

const TEXT = chatMsgType.text.msg
const NOTICE = chatMsgType.notice.msg
const MAIL = chatMsgType.mail.msg

const { image, audio, video, voice, file, code } = chatMsgType
const INNER_KINDS = [image, audio, video, voice, file, code]

const INSULTS = /操你妈|干你妈|鸡巴|约炮|轮奸|\btmd\b/gi

export const hasInsults = (text: string) => text.search(INSULTS) >= 0

/** The words that would be read as a tag, together with the bracket behind them. */
const TAG_WORDS =
  /(?:face|notice|email|img|audio|video|code|packet)(?=(\[[^[\]]*\]?))|(?:voice|file)(?=\()|a(?=\([^)]+\)\[)/g

/** Separates a word from its bracket, as in "surface [ˈsɜːfɪs]", unless it is an emoji. */
const withoutTags = (text: string) =>
  text.replace(TAG_WORDS, (word, name) => (word === 'face' && faceMap.has(name) ? word : `${word} `))

/**
 * Replaces characters with a meaning by their full-width form: "@" starts a link, "|" and "/n" are line breaks, "##"
 * marks emojis, and "&lt;" would be decoded.
 */
const withoutMarks = (text: string) =>
  splitAtSlashN(withoutTags(text))
    .join('／n')
    .replaceAll('@', '＠')
    .replaceAll('|', '｜')
    .replace(/##+|#(?=face\[)|\]#/g, (marks) => marks.replaceAll('#', '＃'))
    .replace(/&(?=#?\w+;)/g, '＆')

/** The typed text as it is sent: without insults, and with "|" for line breaks. */
export function cleanText(typed: string): string {
  return withoutMarks(trim(typed.replace(INSULTS, ''))).replaceAll('<br>', '|')
}

/** Whether the text is just an acknowledgement, which would be sent instead of signing the notice. */
export const isReceipt = (text: string) => RECEIPT_WORDS.some((word) => text.includes(word))

/** Removes the tag and kind of notices and mails: only sending in that mode makes a message one. */
function ordinary({ content, msg }: Content): Content {
  const [, inner] = /^(?:notice|email)\[([^]*?)\]?$/.exec(content) ?? []
  if (inner !== undefined) return ordinary({ content: inner, msg: NOTICE })
  if (msg !== NOTICE && msg !== MAIL) return { content, msg }
  return { content, msg: INNER_KINDS.findLast(({ tag }) => content.includes(tag))?.msg ?? TEXT }
}

/** The message as it is sent in this mode. */
export function inMode(message: Content, mode: ComposeMode): Content {
  const plain = ordinary(message)
  if (mode !== 'notice') return plain
  return { content: plain.msg === TEXT ? `notice[${plain.content}]` : plain.content, msg: NOTICE }
}

/**
 * Creates a message from a text. If that was pasted from the last copied message, it sends that one. Mails stay
 * private.
 */
export function textMessage(text: string, mode: ComposeMode, copied?: Content & { text: string }): Content {
  if (mode === 'email') return { content: `email[${text}]`, msg: MAIL }
  return inMode(copied && withoutMarks(copied.text) === text ? copied : { content: text, msg: TEXT }, mode)
}

export interface OutgoingFile {
  path?: string
  url?: string
  name?: string
  type?: string
  size?: unknown
}

export function fileContent(address: string, { name = '', type = '', size }: OutgoingFile): string {
  return `file(${address})[${encodeName(name)}][${type}][${toText(size)}]`
}
