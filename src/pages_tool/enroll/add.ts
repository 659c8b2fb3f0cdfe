/*
 * Supplies the validation rules, the initial values and the place text of an enrolment form.
 */
import { chosen } from '@/common/editing'
import { defaultPlace } from '@/config/place'
import { required, type FormRule } from '@/kit/forms/rules'
import type { EnrollForm, Place } from './record'

export const RULES: Record<string, FormRule[]> = {
  name: required('姓名不能为空'),
  idcard: [...required('身份证不能为空'), { format: 'idcard', errorMessage: '身份证格式不正确' }],
  grade_id: chosen('报名年级不能为空'),
  mobile: [...required('手机号不能为空'), { pattern: /^1[1-9]\d{9}$/, errorMessage: '手机号格式不正确' }],
}

/**
 * As a function, it gives each form its own object to change.
 */
export const emptyForm = (): EnrollForm => ({
  type: 1,
  kind: 1,
  name: '',
  idcard: '',
  grade_id: '',
  mobile: '',
  address: '',
  ...defaultPlace,
})

/**
 * An empty part shows its unit instead, as in "河北省-市-县".
 */
export const placeText = ({ province, city, district }: Place): string =>
  [province || '省', city || '市', district || '县'].join('-')
