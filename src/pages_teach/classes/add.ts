import type { FormRule } from '@/kit/forms/rules'
import { cover } from '@/lib/arr'
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { ROLE, type ClassRecord } from './class-record'

export const TYPES = [
  { value: 1, text: '线下' },
  { value: 2, text: '线上' },
]

export const RULES: Record<string, FormRule[]> = {
  year: [
    { required: true, errorMessage: '学年不能为空' },
    { pattern: /^[1-9]\d{3}-[1-9]\d{3}$/, errorMessage: '学年格式2022-2023' },
  ],
  grade_id: [{ required: true, errorMessage: '年级不能为空' }],
  class_name: [
    { required: true, errorMessage: '班级不能为空' },
    { pattern: /^\d+$/, errorMessage: '班级是数字' },
  ],
  depart_id: [{ required: true, errorMessage: '隶属部门不能为空' }],
}

export const emptyForm = () => ({
  class_name: '',
  icon: '',
  year: '',
  classname: '',
  classmotto: '',
  grade_id: '',
  type: 1,
  depart_id: '',
  /** The subject and duty with which the creator joins the class. */
  subjectid: '',
  role: ROLE.head,
})

export type ClassForm = ReturnType<typeof emptyForm>
export type Department = { id: Loose; name?: string; fullname?: string }

export function formOf(record: ClassRecord): ClassForm {
  const form = cover(emptyForm(), { ...record, classname: empty(record.noname) ? record.username : '' })
  // The service sends 0 if there is no department, but the rule "required" would accept that.
  return { ...form, depart_id: empty(form.depart_id) ? '' : form.depart_id }
}

/** Whether the form is for another class: a different year, grade or number. */
export function namesAnotherClass(form: ClassForm, saved: ClassForm): boolean {
  const fields = ['year', 'grade_id', 'class_name'] as const
  return fields.some((field) => !empty(form[field]) && toText(form[field]) !== toText(saved[field]))
}

/** Whether two records are the same class. The motto distinguishes a new class from an older one with the same name. */
export const isSameClass = (form: ClassForm, saved: ClassForm): boolean =>
  !namesAnotherClass(form, saved) && toText(form.classmotto) === toText(saved.classmotto)

export function departmentChoice({ id, name, fullname = '' }: Department) {
  return { value: id, name, text: fullname.replaceAll('&nbsp;&nbsp;', '--').replaceAll('&nbsp;', '') }
}
