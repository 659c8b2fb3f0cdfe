import { textOf } from '@/common/choices'
import { withNumbers } from '@/common/numbers'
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
  type: number
  location: string
  /** HTML, with pictures at the end. */
  content: string
  status: number
  /** The worker's name, followed by the mobile number. */
  repaier?: string
  repaierid?: Loose
  /** The worker's notes. */
  info?: string
  /** From 1 to 5 stars. */
  evaluate?: number
  create_time?: Loose
  mem_id?: Loose
  mem_name?: string
  mobile?: string
}

/** A report in the list. Its pictures are in `annexList`, not in `content`. */
export interface RepairRow extends RepairRecord {
  evaluate: number
  annexList: AttachItem[]
  mem_info: string
}

export interface RepairMember {
  id: Loose
  /** The name, followed by the mobile number. */
  meminfo: string
  memcode: string
  /** The types of repair that the worker does, as a comma list. */
  type?: string
}

/** Whether the repair hasn't been started. */
export const isOpen = ({ status }: RepairRow) => status < STATUS.repairing
export const isRepaired = ({ status }: RepairRow) => status >= STATUS.repaired
export const canRate = ({ status }: RepairRow) => status === STATUS.repaired

export function toRow(record: RepairRecord): RepairRow {
  const { list, rest } = readMedia(record.content ?? '')
  return {
    evaluate: 0,
    ...withNumbers(record, 'type', 'status', 'evaluate'),
    // Each picture leaves an empty paragraph behind; without this, they would pile up with every save.
    content: list.length ? rest.replace(/(<p><\/p>)+$/, '') : rest,
    annexList: list,
    mem_info: (record.mem_name ?? '') + (record.mobile ?? ''),
  }
}

/** The record to send, with the pictures in `content` again. */
export const toRecord = (row: RepairRow): RepairRow => ({
  ...row,
  content: row.content + writeMedia(row.annexList),
})

/** Merges the service's reply into the row. */
export const mergedRow = (row: RepairRow, saved: Partial<RepairRecord> = {}): RepairRow =>
  toRow({ ...toRecord(row), ...saved })
