/** What goes out for what was typed, picked or copied. */
import { encodeName } from '@/app/chat-files'
import { chatMsgType } from '@/lib/chat-content'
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

/** Readers link what follows an "@", and break lines at "|" and "/n". In full width these are mere text. */
const withoutMarks = (text: string) =>
  splitAtSlashN(text).join('／n').replaceAll('@', '＠').replaceAll('|', '｜')

/** The typed text as it goes out: without insults, and with "|" for a written line break. */
export function cleanText(typed: string): string {
  return withoutMarks(trim(typed.replace(INSULTS, ''))).replace('<br>', '|')
}

/** Such a reply would stand in for signing the notice. */
export const isReceipt = (text: string) => RECEIPT_WORDS.some((word) => text.includes(word))

/** Only the compose mode makes a notice or a mail: a copied or typed one loses its tag and kind. */
function ordinary({ content, msg }: Content): Content {
  const [, inner] = /^(?:notice|email)\[([^]*?)\]?$/.exec(content) ?? []
  if (inner !== undefined) return ordinary({ content: inner, msg: NOTICE })
  if (msg !== NOTICE && msg !== MAIL) return { content, msg }
  return { content, msg: INNER_KINDS.findLast(({ tag }) => content.includes(tag))?.msg ?? TEXT }
}

/** A medium or a copied message as it goes out in this mode. */
export function inMode(message: Content, mode: ComposeMode): Content {
  const plain = ordinary(message)
  if (mode !== 'notice') return plain
  return { content: plain.msg === TEXT ? `notice[${plain.content}]` : plain.content, msg: NOTICE }
}

/** Pasting the text of the message copied last sends that message again. A mail stays a mail, for it is private. */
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
