import { required, type FormRule } from '@/kit/forms/rules'
import { checkForm, toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { CODE_LENGTH, isCode, MEMBERSHIP, type Guardians } from './class-record'

export const ID_LENGTH = 18
const UNREGISTERED = -1

export const RULES: Record<string, FormRule[]> = {
  name: required('学生姓名不能为空'),
  idcard: [...required('学生身份证不能为空'), { format: 'idcard', errorMessage: '身份证格式不正确' }],
  name1: required('监护人姓名不能为空'),
  relation1: required('监护人关系不能为空'),
  mobile1: [
    ...required('监护人电话不能为空'),
    { pattern: /^1[1-9]\d{9}$/, errorMessage: '手机号格式不正确' },
  ],
}

export type Registration = Record<
  'name' | 'idcard' | 'yearmonth' | 'background' | `${'name' | 'relation' | 'mobile'}${1 | 2}`,
  string
> & { status: Loose; classmemstatus: Loose; id?: Loose; uniquecode?: string }

export type StudentInfo = Guardians &
  Partial<
    Pick<Registration, 'id' | 'name' | 'uniquecode' | 'idcard' | 'status' | 'classmemstatus' | 'background'>
  >

export const emptyForm = (): Registration => ({
  name: '',
  idcard: '',
  yearmonth: '',
  background: '',
  status: UNREGISTERED,
  classmemstatus: MEMBERSHIP.notAsked,
  name1: '',
  relation1: '',
  mobile1: '',
  name2: '',
  relation2: '',
  mobile2: '',
})

const STUDENT_TIPS: Partial<Record<Loose, string>> = {
  '-1': '学生：未注册',
  0: '学生：在校',
  1: '学生：毕业',
  2: '学生：辍学',
  3: '学生：转学',
}

const MEMBERSHIP_TIPS: Partial<Record<Loose, string>> = {
  [MEMBERSHIP.notAsked]: '学生：未申请加入班级',
  [MEMBERSHIP.waiting]: '学生：加入班级审核中',
  [MEMBERSHIP.refused]: '学生：拒绝加入班级',
  [MEMBERSHIP.joined]: '学生：已经加入班级',
}

export const tipOf = ({ status, classmemstatus }: Registration): string =>
  MEMBERSHIP_TIPS[classmemstatus] ?? STUDENT_TIPS[status] ?? ''

export const isUnregistered = ({ status, classmemstatus }: Registration): boolean =>
  isCode(status, UNREGISTERED) || isCode(classmemstatus, MEMBERSHIP.notAsked)

export const isIdNumber = (text: string): boolean => text.length === ID_LENGTH && checkForm(text, 'card')

/** What is wrong with a student code or ID number; '' if it is valid. */
export function keyFault(key: string): string {
  if (key.startsWith('stu')) return key.length === CODE_LENGTH ? '' : '检查学生码是否正确'
  if (key.length !== ID_LENGTH) return '检查身份证是否18位'
  return isIdNumber(key) ? '' : '检查身份证是否正确'
}

/** Fills in a student's data. Guardians that were typed are kept, unless the service knows the student's guardians. */
export function withStudent(form: Registration, found: StudentInfo): Registration {
  const isStillNew = !form.id && !found.id
  return {
    ...form,
    id: found.id ?? form.id,
    uniquecode: found.uniquecode ?? form.uniquecode,
    name: found.name ?? form.name,
    idcard: found.idcard ?? form.idcard,
    status: found.status ?? form.status,
    classmemstatus: found.classmemstatus ?? form.classmemstatus,
    // The photo of a new student may be taken before the number is typed.
    background: found.background || (isStillNew ? form.background : ''),
    name1: found.first_name || form.name1,
    relation1: found.first_relation || form.relation1,
    mobile1: found.first_mobile || form.mobile1,
    name2: found.second_name || form.name2,
    relation2: found.second_relation || form.relation2,
    mobile2: found.second_mobile || form.mobile2,
  }
}

export const GUARDIAN_FIELDS = ['name1', 'relation1', 'mobile1', 'name2', 'relation2', 'mobile2'] as const

/** What a form may still contain of the last student: the photo and the guardians. */
export const LEFT_FIELDS = [...GUARDIAN_FIELDS, 'background'] as const

/** The form for another student, without what belongs to the last one: what was typed or taken since is kept. */
export function withoutDataOf(last: Registration, form: Registration, isSibling = false): Registration {
  const { status, classmemstatus } = emptyForm()
  const left = (isSibling ? (['background'] as const) : LEFT_FIELDS).filter(
    (field) => form[field] === last[field],
  )
  const emptied = Object.fromEntries(left.map((field) => [field, '']))
  return { ...form, id: '', uniquecode: '', status, classmemstatus, ...emptied }
}

/** Converts texts such as "2024年9月", "202409" and "2024" to the form "2024-09". */
export function getYearmonth(value: unknown): string {
  const digits = toText(value).replace(/[\s年月.-]/g, '')
  return digits && `${digits.slice(0, 4)}-${(digits.slice(4) || '9').padStart(2, '0')}`
}

/** Combines lists without duplicates. */
export const union = (...lists: string[][]): string[] => [...new Set(lists.flat().filter(Boolean))]
