import type { Rule } from '@/common/clock-in'
import { timeText } from '@/common/times'
import { required, type FormRule } from '@/kit/forms/rules'
import { getUnix } from '@/lib/time'
import { empty } from '@/lib/utils'
import { state } from '@/store'

type RuleForm = Omit<Rule, 'id'> & {
  id?: Rule['id']
  starttime: string
  endtime: string
  photoable: boolean
  downlocation: boolean
}

export type TimeSetting = Pick<Rule, 'weektime' | 'period' | 'holiday' | 'times'>

export const RULES: Record<string, FormRule[]> = {
  name: required('名称不能为空'),
  starttime: required('开始时间不能为空'),
  mems: required('打卡人员不能为空'),
  weektime: required('打卡时间不能为空'),
  location: required('打卡位置不能为空'),
}

export const emptyForm = (): RuleForm => ({
  name: '',
  mems: '',
  times: [],
  location: [],
  weektime: '',
  period: 1,
  starttime: '',
  endtime: '',
  holiday: 1,
  nodate: '',
  photoable: false,
  downlocation: false,
})

export function toForm(rule: Rule): RuleForm {
  return {
    ...rule,
    starttime: timeText(rule.starttime),
    endtime: timeText(rule.endtime),
    nodate: rule.nodate ?? '',
    photoable: !empty(rule.photoable),
    downlocation: !empty(rule.downlocation),
  }
}

export function toRecord(form: RuleForm) {
  const { school_id, uniquecode } = state.vuex_user.userInfo ?? {}
  return {
    ...form,
    times: JSON.stringify(form.times),
    location: JSON.stringify(form.location),
    starttime: getUnix(form.starttime),
    endtime: form.endtime && getUnix(form.endtime),
    photoable: Number(form.photoable),
    downlocation: Number(form.downlocation),
    school_id,
    uniquecode,
  }
}
