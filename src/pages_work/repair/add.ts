/*
 * Converts a repair report between its stored form and the fields that the reporter edits.
 * `fieldsOf` takes the pictures out of the text, and `recordOf` appends them again, so a report
 * that is edited and saved doesn't get them twice.
 */
import type { AttachItem } from '@/kit/attach/item'
import { writeMedia } from '@/kit/attach/rich-text'
import type { FormRule } from '@/kit/forms/rules'
import { toRow, type RepairRecord } from './record'

export type RepairForm = Pick<RepairRecord, 'type' | 'location' | 'content'>

/** What the reporter fills in: empty, or as it is stored. */
export function fieldsOf(report?: RepairRecord) {
  const { type = 0, location = '', content = '', annexList = [] } = report ? toRow(report) : {}
  return { formData: { type, location, content }, annexList }
}

/** What is sent: the pictures follow the text. */
export const recordOf = (form: RepairForm, pictures: AttachItem[]): RepairForm => ({
  ...form,
  content: mergeParagraphs(form.content) + writeMedia(pictures, 'image'),
})

export const RULES: Record<string, FormRule[]> = {
  location: [{ required: true, errorMessage: '请输入报修地点' }],
  content: [{ required: true, errorMessage: '请输入报修详情' }],
}

/**
 * Removes one level per call: three nested paragraphs become two.
 */
export const mergeParagraphs = (html: string) =>
  html.replaceAll('<p><p>', '<p>').replaceAll('</p></p>', '</p>')
