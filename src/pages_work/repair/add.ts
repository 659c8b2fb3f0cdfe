import type { FormRule } from '@/kit/forms/rules'
import type { RepairRecord } from './record'

export type RepairForm = Pick<RepairRecord, 'type' | 'location' | 'content'>

export const emptyForm = (): RepairForm => ({ type: 0, location: '', content: '' })

export const RULES: Record<string, FormRule[]> = {
  location: [{ required: true, errorMessage: '请输入报修地点' }],
  content: [{ required: true, errorMessage: '请输入报修详情' }],
}

export const mergeParagraphs = (html: string) =>
  html.replaceAll('<p><p>', '<p>').replaceAll('</p></p>', '</p>')
