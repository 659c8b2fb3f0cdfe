import { splitMedia } from '@/common/attachments'
import { withNumbers } from '@/common/numbers'
import type { AttachItem } from '@/kit/attach/item'
import { readMedia } from '@/kit/attach/rich-text'
import { plainText } from '@/lib/html/plain'
import type { Loose } from '@/store'

export const LETTER_TYPES = ['建议', '表扬', '咨询', '投诉'].map((text, at) => ({ value: at + 1, text }))

export const typeName = (type: number) => LETTER_TYPES[type - 1]?.text ?? ''

/** A letter as the service sends it. */
export interface Letter {
  id: Loose
  title: string
  type: number
  /** 0 for anonymous, 1 for public. */
  anonymous: number
  /** HTML, with pictures at the end. */
  content: string
  create_time?: Loose
  /** The school's reply. */
  receipt?: string
  receipt_time?: Loose
  /** From 1 to 5 stars. */
  satisfaction?: Loose
}

/** A letter in the list, where `content` is plain text. */
export interface LetterRow extends Letter {
  /** The original HTML without its pictures, for the form. */
  html: string
  annexList: AttachItem[]
  /** The address of its first video. */
  url?: string
  time?: Loose
  reply: string
  replyTime?: Loose
  rateValue: number
}

export function contentFields(content = ''): Pick<LetterRow, 'content' | 'html' | 'annexList' | 'url'> {
  const { text: html, list } = splitMedia(content, 'img')
  return {
    html,
    annexList: list,
    content: plainText(html),
    url: readMedia(html, 'video').list[0]?.url,
  }
}

export const toRow = (letter: Letter): LetterRow => ({
  ...withNumbers(letter, 'type', 'anonymous'),
  ...contentFields(letter.content),
  time: letter.create_time,
  reply: letter.receipt ?? '',
  replyTime: letter.receipt_time,
  rateValue: Number(letter.satisfaction) || 0,
})
