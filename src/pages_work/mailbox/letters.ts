/*
 * Supplies the letter form with its choices, rules and starting values, either blank or taken from
 * an existing row.
 */
import type { AttachItem } from '@/kit/attach/item'
import { required } from '@/kit/forms/rules'
import { cleanHtml } from '@/kit/html/clean'
import type { Letter, LetterRow } from './record'

export type LetterForm = Omit<Letter, 'id'> & Partial<Pick<Letter, 'id'>>

export const PRIVACY = [
  { value: 0, text: '匿名' },
  { value: 1, text: '公开' },
]

export const RULES = { title: required('标题不能为空'), content: required('内容不能为空') }

/**
 * A function, so that each blank form is a new object and edits don't carry over.
 */
const emptyForm = (): LetterForm => ({ title: '', type: 1, anonymous: 0, content: '' })

/** Sanitises the text before editing, since the editor returns an unchanged text as it was. */
function sanitised(html: string): string {
  const template = document.createElement('template')
  template.content.append(cleanHtml(html))
  return template.innerHTML
}

export function fieldsOf(row?: LetterRow): { formData: LetterForm; annexList: AttachItem[] } {
  if (!row) return { formData: emptyForm(), annexList: [] }
  const { html, annexList, id, title, type, anonymous } = row
  // The row's own `content` is plain text; filling the form from it would lose paragraphs and
  // videos.
  return { formData: { id, title, type, anonymous, content: sanitised(html) }, annexList }
}
