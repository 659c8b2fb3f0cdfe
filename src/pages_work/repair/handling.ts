import type { FormRule } from '@/kit/forms/rules'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { isRepaired, STATUS, toRecord, type RepairMember, type RepairRecord, type RepairRow } from './record'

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

export type Worker = Required<Pick<RepairRecord, 'repaierid' | 'repaier'>>

export const workerFields = (member?: RepairMember): Worker => ({
  repaierid: member?.id ?? 0,
  repaier: member?.meminfo ?? '',
})

/** The worker whom a report names. */
export function workerOf({ repaierid = 0, repaier = '' }: Partial<Worker>, members: RepairMember[]): Worker {
  const named = members.find(({ meminfo }) => meminfo === repaier)
  return named ? workerFields(named) : { repaierid, repaier }
}

export interface Staff {
  members: RepairMember[]
  /** The worker who was chosen in an earlier pop-up. */
  picked?: RepairMember
  ownCode?: string
}

/** The worker whom a step proposes, or the reason why it can't be taken. */
export function getRepairMem(
  { kind, needs }: Step,
  row: RepairRow,
  { members, picked, ownCode }: Staff,
): Worker | string {
  if (needs && row.status < needs.status) return needs.errorMessage
  const worker = kind !== 'notes' && picked ? workerFields(picked) : workerOf(row, members)
  const hasWorker = worker.repaier || Number(worker.repaierid)
  if (kind !== 'take' || hasWorker || !members.length) return worker
  const self = members.find(({ memcode }) => memcode === ownCode)
  return self ? workerFields(self) : '不是维修人员'
}

/** The record to send to `updateRepairItem`, or the reason why the report can't be changed. */
export function handlingRecord({ kind }: Step, record: RepairRow, memberId?: Loose) {
  if (empty(record.id)) return '非法修改'
  if (kind !== 'notes' && isRepaired(record)) return '维修完的不可修改'
  const finishes = kind === 'notes' && record.status === STATUS.repairing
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
