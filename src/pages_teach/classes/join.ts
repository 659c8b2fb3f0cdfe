import { split } from '@/lib/text'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { CLASS_STATUS, CODE_LENGTH, isCode, MEMBERSHIP, ROLE, withBrackets } from './class-record'
import type { ClassView } from './class-record'

export type ListedClass = { uniquecode: string; text?: string; year?: string; value?: Loose }
export type SearchRow = ListedClass & { joinstatus?: Loose }

export const RULES = { note: [{ required: true, errorMessage: '任教学科不能为空' }] }

export const emptyForm = () => ({
  /** The number of the highlighted class, from 1. */
  index: 0,
  classcode: '',
  role: ROLE.teacher,
  /** The value of the subject. */
  note: '',
  /** The codes of the classes that the teacher wants to be the head of. */
  codes: '',
})

type JoinForm = ReturnType<typeof emptyForm>

export const getName = ({ uniquecode, text, year }: ListedClass) =>
  text ? withBrackets(text, year) : uniquecode

export function scannedCode(text: string): string {
  const pairs = text.split('&').map((pair) => pair.split('='))
  return pairs.find(([key]) => key === 'code')?.[1] ?? ''
}

export function codeFault(code: string): string {
  if (!code) return '没有班级码'
  return code.startsWith('cls') && code.length === CODE_LENGTH ? '' : '非法班级码'
}

/** Why the member can't apply to join the class; '' if they can. */
export function joinObstacle({ classmemid, classmemstatus, status }: ClassView): string {
  if (empty(classmemid)) {
    if (isCode(status, CLASS_STATUS.unapproved)) return '等待校方审核班级'
    return isCode(status, CLASS_STATUS.disabled) ? '校方禁用该班级' : ''
  }
  if (isCode(classmemstatus, MEMBERSHIP.waiting)) return '等待班级审核...'
  return isCode(classmemstatus, MEMBERSHIP.joined) ? '已加入班级' : ''
}

/** Removes a class from the form, after it was removed from the list at position `at`. */
export function withoutClass(form: JoinForm, code: string, at: number): JoinForm {
  const place = at + 1
  return {
    ...form,
    index: form.index === place ? 0 : form.index - Number(form.index > place),
    classcode: form.classcode === code ? '' : form.classcode,
    codes: split(form.codes)
      .filter((other) => other !== code)
      .join(),
  }
}
