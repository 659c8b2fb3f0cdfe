import { required, type FormRule } from '@/kit/forms/rules'
import { cover } from '@/lib/arr'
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

/** What is filled in. */
export const emptyForm = () => ({
  name: '',
  idcard: '',
  yearmonth: '',
  background: '',
  name1: '',
  relation1: '',
  mobile1: '',
  name2: '',
  relation2: '',
  mobile2: '',
})

export type RegistrationForm = ReturnType<typeof emptyForm>

type Standing = { id: Loose; uniquecode: string; status: Loose; classmemstatus: Loose }

export type Registration = RegistrationForm & Standing

export type StudentInfo = Guardians &
  Partial<Standing & Pick<Registration, 'name' | 'uniquecode' | 'idcard' | 'background'>>

export const newStudent = (form?: Partial<RegistrationForm>): Registration => ({
  ...emptyForm(),
  ...form,
  id: '',
  uniquecode: '',
  status: UNREGISTERED,
  classmemstatus: MEMBERSHIP.notAsked,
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

/** The record with a student's data. Its own guardians are kept, unless the service knows the student's. */
export const withStudent = (record: Registration, found: StudentInfo): Registration => ({
  ...cover(record, found),
  background: found.background ?? '',
  name1: found.first_name || record.name1,
  relation1: found.first_relation || record.relation1,
  mobile1: found.first_mobile || record.mobile1,
  name2: found.second_name || record.name2,
  relation2: found.second_relation || record.relation2,
  mobile2: found.second_mobile || record.mobile2,
})

/** What a family's next child has in common with this one. */
export const guardiansOf = ({ name1, relation1, mobile1, name2, relation2, mobile2 }: RegistrationForm) => ({
  name1,
  relation1,
  mobile1,
  name2,
  relation2,
  mobile2,
})

/** The fields in which the form differs from the student for whom it was opened. */
export const changesIn = (form: RegistrationForm, student: Registration): Partial<RegistrationForm> =>
  Object.fromEntries(Object.entries(form).filter(([field, value]) => value !== Reflect.get(student, field)))

/** Says who was registered, and how it stands. */
export const summaryOf = (student: Registration): string =>
  [student.name, tipOf(student), `监护人：${union([student.name1, student.name2]).join('、')}`].join('，')

/** Converts texts such as "2024年9月", "202409" and "2024" to the form "2024-09". */
export function getYearmonth(value: unknown): string {
  const digits = toText(value).replace(/[\s年月.-]/g, '')
  return digits && `${digits.slice(0, 4)}-${(digits.slice(4) || '9').padStart(2, '0')}`
}

/** Combines lists without duplicates. */
export const union = (...lists: string[][]): string[] => [...new Set(lists.flat().filter(Boolean))]
