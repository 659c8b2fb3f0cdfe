/** The values of the application form, and its request. */
import { sameId } from '@/common/list'
import { minuteText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import type { FormRule } from '@/kit/forms/rules'
import { getServerUnixTime } from '@/lib/time'
import { empty, toText, type Row } from '@/lib/utils'
import { state } from '@/store'
import { writeAnnex } from './annex'
import { applicantOf, dormable, dormitoryKeeperOf, HEAD_TEACHER, holds, type Application } from './chain'
import { durationCode, lengthFault, lengthOf, uncountedCode } from './duration'
import { STUDENT_LEAVE, withoutEmpty, type Entry, type LeaveRow } from './record'
import { getTemperatureArr, TEMPERATURE_RULES, withFirstValue } from './temperature'

export const RULES: Record<string, FormRule[]> = {
  memcode: [{ required: true, errorMessage: '姓名不能为空' }],
  leavetype: [{ required: true, errorMessage: '请假类型不能为空' }],
  temperature: TEMPERATURE_RULES,
  start_time: [{ required: true, errorMessage: '开始时间不能为空' }],
}

export interface Flow {
  approvalList: Entry[]
  sendList: Entry[]
}

/** The lists chosen by the user, and the application for which they were chosen. */
export interface Picked {
  chain?: string
  /** Chosen in addition to the approvers who are always asked. */
  approvers?: Entry[]
  applicant?: string
  readers?: Entry[]
}

export interface Draft extends Application, Flow {
  formData: ReturnType<typeof leaveForm>
  annexList: AttachItem[]
  /** The leave to edit, if any. */
  loaded?: LeaveRow
}

/** The form's values: empty, or those of the leave to edit. */
export function leaveForm(loaded?: LeaveRow) {
  const field = (name: keyof LeaveRow) => (empty(loaded?.[name]) ? '' : toText(loaded?.[name]))
  return {
    memcode: field('memcode'),
    depart_id: field('depart_id'),
    class_id: field('class_id'),
    dorm: field('dorm'),
    leavetype: field('leavetype'),
    temperature: getTemperatureArr(loaded ?? {}),
    start_time: minuteText(loaded?.start_time),
    length: lengthOf(loaded?.duration, loaded?.durationno),
    num: field('num'),
    teach: field('teach'),
    reason: field('reason'),
    location: field('location'),
    audio: field('audio'),
  }
}

/**
 * When editing, person, class, department and lists stay the same, even if other ones would be suggested today. A new leave
 * that is corrected after a lost reply gets the readers that were added since.
 */
export function storedParties(loaded: LeaveRow, { sendList }: Pick<Flow, 'sendList'>): Application & Flow {
  return {
    leaveclass: loaded.leaveclass,
    memitem: applicantOf(loaded),
    approvalList: loaded.approver,
    sendList: [...loaded.ccer, ...sendList.filter((entry) => !holds(loaded.ccer, entry))],
  }
}

function approverFault({ loaded, approvalList, leaveclass, memitem, fault }: Draft): string | undefined {
  if (loaded || fault) return fault
  if (!memitem) return '姓名不能为空'
  if (!approvalList.length) return '未选择主送人'
  const lacksHeadTeacher = leaveclass === STUDENT_LEAVE && !approvalList[0].name.startsWith(HEAD_TEACHER)
  return lacksHeadTeacher ? '学生请假第一审批人是班主任' : undefined
}

function fieldFault({ formData, leaveclass, sendList, memitem }: Draft): string | undefined {
  const { dorm, length, num, teach, class_id, depart_id } = formData
  const isStudentLeave = leaveclass === STUDENT_LEAVE
  if (isStudentLeave && empty(dorm) && dormable(sendList, memitem)) return '抄送宿管必须填写宿舍号'
  const badLength = lengthFault(length, '请假')
  if (badLength) return badLength
  if (empty(num) !== empty(teach)) return empty(num) ? '调课缺少课时信息' : '调课缺少老师信息'
  if (isStudentLeave) return empty(class_id) ? '班级不能为空' : undefined
  return empty(depart_id) ? '部门不能为空' : undefined
}

/** The approvers. A teacher who applies for a student has already agreed by doing so. */
function approversOf({ loaded, approvalList, leaveclass }: Draft): Entry[] {
  if (loaded) return approvalList
  const { role, userInfo } = state.vuex_user
  const hasAgreed = (id: string) =>
    leaveclass === STUDENT_LEAVE && role === 'teach' && sameId(id, userInfo?.mem_id)
  return approvalList.map(({ id, name }) =>
    hasAgreed(id) ? { id, name, result: 1, shendate: getServerUnixTime() } : { id, name, result: 0 },
  )
}

/**
 * The readers, and the dormitory number if a dormitory keeper is among them. A school's keeper is added automatically.
 */
function readersOf({ formData, leaveclass, sendList, memitem }: Draft): { ccer: Entry[]; dorm: string } {
  const ccer = sendList.map((entry) => ({ ...entry, result: entry.result ?? 0 }))
  const { dorm } = formData
  if (leaveclass !== STUDENT_LEAVE || empty(dorm) || !ccer.length) return { ccer, dorm: '' }
  if (dormable(ccer, memitem)) return { ccer, dorm }
  const keeper = dormitoryKeeperOf(memitem)
  if (!keeper) return { ccer, dorm: '' }
  return { ccer: holds(ccer, keeper) ? ccer : [...ccer, keeper], dorm }
}

/** The request's fields, or the message if the form isn't valid. */
export function leaveRequest(draft: Draft): Row | string {
  const fault = approverFault(draft) ?? fieldFault(draft)
  if (fault) return fault
  const { loaded, classitem, memitem } = draft
  const { length, temperature, ...values } = draft.formData
  const { ccer, dorm } = readersOf(draft)
  const fields = withoutEmpty({
    ...loaded,
    ...values,
    ...(classitem && { depart_id: classitem.depart_id, classname: classitem.classname }),
    unit_id: memitem?.school_id,
    name: memitem?.username || memitem?.name,
    dorm,
    duration: durationCode(length.duration, length.unitday),
    durationno: uncountedCode(length.durationno),
    temperature: temperature && withFirstValue(loaded ?? {}, temperature),
    annex: writeAnnex(draft.annexList),
    approver: JSON.stringify(approversOf(draft)),
    ccer: (loaded || ccer.length > 0) && JSON.stringify(ccer),
  })
  // When editing, cleared fields have to be sent as well.
  return {
    ...(loaded?.annex.length && { annex: '' }),
    ...(!empty(loaded?.durationno) && { durationno: '' }),
    ...fields,
  }
}
