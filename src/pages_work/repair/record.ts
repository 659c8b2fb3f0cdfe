import { textOf } from '@/common/choices'
import type { AttachItem } from '@/kit/attach/item'
import { readMedia, writeMedia } from '@/kit/attach/rich-text'
import type { Loose } from '@/store'

export const STATUS = { reported: 0, accepted: 1, repairing: 2, repaired: 3, rated: 4 }

export const REPAIR_TYPES = [
  '水电维修',
  '办公设备',
  '网络设备',
  '教学设备',
  '软件故障',
  '基建环境',
  '其他',
].map((text, value) => ({ value, text }))

export const typeName = (type: Loose) => textOf(REPAIR_TYPES, type)

/** A repair report as the service sends it. */
export interface RepairRecord {
  id: Loose
  type: Loose
  location: string
  /** HTML, with the pictures at its end. */
  content: string
  status: Loose
  /** The worker's name, directly followed by the mobile number. */
  repaier?: string
  repaierid?: Loose
  /** The worker's notes. */
  info?: string
  /** 1 to 5 stars. */
  evaluate?: Loose
  create_time?: Loose
  mem_id?: Loose
  mem_name?: string
  mobile?: string
}

/** A report in the list: its pictures have moved from `content` to `annexList`. */
export interface RepairRow extends RepairRecord {
  type: number
  status: number
  evaluate: number
  annexList: AttachItem[]
  mem_info: string
}

export interface RepairMember {
  id: Loose
  /** Name, directly followed by the mobile number. */
  meminfo: string
  memcode: string
  /** Comma list of the repair types that the worker handles. */
  type?: string
}

/** Work has not started. */
export const isOpen = ({ status }: RepairRow) => status < STATUS.repairing
export const isRepaired = ({ status }: RepairRow) => status >= STATUS.repaired
export const canRate = ({ status }: RepairRow) => status === STATUS.repaired

export function toRow(record: RepairRecord): RepairRow {
  const { list, rest } = readMedia(record.content ?? '')
  return {
    ...record,
    type: Number(record.type),
    status: Number(record.status),
    evaluate: Number(record.evaluate) || 0,
    // Each picture leaves its paragraph behind, and these would pile up with every save.
    content: list.length ? rest.replace(/(<p><\/p>)+$/, '') : rest,
    annexList: list,
    mem_info: (record.mem_name ?? '') + (record.mobile ?? ''),
  }
}

/** The service stores `content` as it is sent, so the pictures must be back in it. */
export const toRecord = (row: RepairRow): RepairRow => ({
  ...row,
  content: row.content + writeMedia(row.annexList),
})

/** The row after a save; the reply's fields win. */
export const mergedRow = (row: RepairRow, saved: Partial<RepairRecord> = {}): RepairRow =>
  toRow({ ...toRecord(row), ...saved })
