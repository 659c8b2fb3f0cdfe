import { chatMsgType, taggedKinds } from '@/lib/chat-content'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { Loose, Open } from '@/store'

const { face, mail } = chatMsgType

/** Whether the mail was written by a parent, or may have been, as it names no sender. Others aren't labelled as such. */
const isParentsMail = ({ send }: Open) => !send || toText(send).startsWith('par')

export function describeMessage(
  content: unknown,
  msg: unknown,
  message: Open = {},
): { label: string; word: string } {
  const text = toText(content)
  const fitting = taggedKinds
    .filter((kind) => text.startsWith(kind.tag) || kind.msg === Number(msg))
    .filter((kind) => kind !== mail || isParentsMail(message))
  const hasFace = text.includes(face.tag)
  return {
    label: fitting[0]?.label ?? (hasFace ? face.label : text),
    word: hasFace ? face.word : (fitting.findLast(({ word }) => word)?.word ?? 'text'),
  }
}

/** Whether a message is of these kinds: any of a list, or all of a comma text. With `positive` false, the opposite. */
export function isOfKind(content: unknown, kinds: unknown, msg: Loose = 1, positive = true): boolean {
  if (empty(content, false) || empty(kinds, false)) return false
  const own = taggedKinds.find((kind) => kind.msg === Number(msg))?.tag ?? ''
  const text = toText(content)
  const tagged = text.startsWith(own) ? text : own + text
  const fits = (kind: unknown) => {
    const tag = taggedKinds.find(({ tag }) => tag.slice(0, -1) === kind)?.tag ?? toText(kind)
    return tagged.startsWith(tag) === positive
  }
  if (Array.isArray(kinds)) return kinds.some(fits)
  return typeof kinds === 'string' && split(kinds).every(fits)
}
