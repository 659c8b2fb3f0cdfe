import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { Loose, Open } from '@/store'

/** A kind of message: by its number `msg`, or by the tag that its content begins with. */
interface Kind {
  msg: number
  tag: string
  name: string
  /** What stands for such a message in lists and notifications. */
  label: string
  /** The word for what it holds; a notice may hold anything. */
  word?: string
}

export const NOTICE_LABEL = '[通知]'
export const MAIL_LABEL = '[留言]'
const FACE_LABEL = '[表情]'

const MAIL: Kind = { msg: 9, tag: 'email[', name: 'email', label: MAIL_LABEL, word: 'email' }

/** The first one that fits gives the label, the last one the word. */
const KINDS: Kind[] = [
  { msg: 8, tag: 'notice[', name: 'notice', label: NOTICE_LABEL },
  { msg: 2, tag: 'img[', name: 'img', label: '[图片]', word: 'image' },
  { msg: 3, tag: 'audio[', name: 'audio', label: '[音频]', word: 'audio' },
  { msg: 4, tag: 'video[', name: 'video', label: '[视频]', word: 'video' },
  { msg: 5, tag: 'voice(', name: 'voice', label: '[语音]', word: 'audio' },
  { msg: 6, tag: 'file(', name: 'file', label: '[文件]', word: 'file' },
  { msg: 7, tag: 'code[', name: 'code', label: '[代码]', word: 'code' },
  MAIL,
  { msg: 10, tag: 'packet[', name: 'packet', label: '[红包]', word: 'packet' },
]

/** Only a parent's mail is called one; where no sender is named it may be a parent's. */
const isParentsMail = ({ send }: Open) => !send || toText(send).startsWith('par')

export function describeMessage(
  content: unknown,
  msg: unknown,
  message: Open = {},
): { label: string; word: string } {
  const text = toText(content)
  const fitting = KINDS.filter((kind) => text.startsWith(kind.tag) || kind.msg === Number(msg)).filter(
    (kind) => kind !== MAIL || isParentsMail(message),
  )
  const hasFace = text.includes('face[')
  return {
    label: fitting[0]?.label ?? (hasFace ? FACE_LABEL : text),
    word: hasFace ? 'face' : (fitting.findLast(({ word }) => word)?.word ?? 'text'),
  }
}

/** Whether a content is, or with `positive` false isn't, of the kinds named: one of a list, all of a comma text. */
export function isOfKind(content: unknown, kinds: unknown, msg: Loose = 1, positive = true): boolean {
  if (empty(content, false) || empty(kinds, false)) return false
  const own = KINDS.find((kind) => kind.msg === Number(msg))?.tag ?? ''
  const text = toText(content)
  const tagged = text.startsWith(own) ? text : own + text
  const fits = (kind: unknown) => {
    const tag = KINDS.find(({ name }) => name === kind)?.tag ?? toText(kind)
    return tagged.startsWith(tag) === positive
  }
  if (Array.isArray(kinds)) return kinds.some(fits)
  return typeof kinds === 'string' && split(kinds).every(fits)
}
