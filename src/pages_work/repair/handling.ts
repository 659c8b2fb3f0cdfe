import type { FormRule } from '@/kit/forms/rules'
import type { Loose } from '@/store'
import { STATUS, toRecord, type RepairMember, type RepairRow } from './record'

/** A step that the repair staff can take with a report. */
export interface Step {
  button: string
  poptitle: string
  /** Who the worker is: the member, somebody to choose, or unchanged, with notes to write. */
  kind: 'take' | 'assign' | 'notes'
  /** The status that the report must have reached for this step. */
  needs?: { status: number; errorMessage: string }
}

/** The steps for each tab. */
const DISPATCHER_STEPS: Step[] = [
  { button: '指派工单', poptitle: '指派工单', kind: 'assign' },
  { button: '调整工单', poptitle: '调整工单', kind: 'assign' },
]
const WORKER_STEPS: Step[] = [
  { button: '接取此单', poptitle: '接取此单', kind: 'take' },
  {
    button: '修理完成',
    poptitle: '维修完成',
    kind: 'notes',
    needs: { status: STATUS.repairing, errorMessage: '未修理的不可结束' },
  },
  {
    button: '修理详情',
    poptitle: '维修详情',
    kind: 'notes',
    needs: { status: STATUS.repaired, errorMessage: '未修理完' },
  },
]

export const stepOf = (tab: number, isDispatcher: boolean): Step | undefined =>
  (isDispatcher ? DISPATCHER_STEPS : WORKER_STEPS)[tab]

export const RULES: Record<string, FormRule[]> = {
  repaier: [
    { required: true, errorMessage: '请输入维修人员' },
    { pattern: /^\S+1\d{10}$/, errorMessage: '正确格式是姓名+手机号' },
  ],
}

export const workerFields = (member?: RepairMember) => ({
  repaierid: member?.id ?? 0,
  repaier: member?.meminfo ?? '',
})

export interface Staff {
  members: RepairMember[]
  /** The worker who was chosen in an earlier pop-up. */
  picked?: RepairMember
  ownCode?: string
}

/** The record to edit, or the reason why the pop-up can't be opened. */
export function startStep(
  step: Step,
  row: RepairRow,
  { members, picked, ownCode }: Staff,
): RepairRow | string {
  if (step.needs && row.status < step.needs.status) return step.needs.errorMessage
  const record = {
    ...workerFields(),
    info: '',
    ...row,
    ...(step.kind !== 'notes' && picked && workerFields(picked)),
  }
  return getRepairMem(step, record, { members, ownCode })
}

function getRepairMem(step: Step, record: RepairRow, { members, ownCode }: Staff): RepairRow | string {
  const named = members.find(({ meminfo }) => meminfo === record.repaier)
  if (named) return { ...record, ...workerFields(named) }

  const hasWorker = record.repaier || Number(record.repaierid)
  if (step.kind !== 'take' || hasWorker || !members.length) return record
  const self = members.find(({ memcode }) => memcode === ownCode)
  return self ? { ...record, ...workerFields(self) } : '不是维修人员'
}

/** The fields that a step doesn't change, which are taken from the newest version of the report. */
export const othersFields = ({ kind }: Step, { repaierid, repaier, info }: RepairRow) =>
  kind === 'notes' ? { repaierid, repaier } : { info }

/** The record to send to `updateRepairItem`. */
export function handlingRecord(step: Step, record: RepairRow, memberId?: Loose) {
  const finishes = step.kind === 'notes' && record.status === STATUS.repairing
  return {
    ...toRecord(record),
    status: finishes ? STATUS.repaired : Math.max(record.status, STATUS.repairing),
    handle_id: String(memberId) === String(record.repaierid) ? undefined : memberId,
  }
}

/** The thanks for a rating, by number of stars. For three, the service's message is shown. */
export const THANKS: Partial<Record<number, string>> = {
  1: '我们会提高服务质量',
  2: '我们会提高服务质量',
  4: '非常感谢您的肯定',
  5: '您的满意是我们最大成就',
}
