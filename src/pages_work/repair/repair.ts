import { convertReply, findRow, NEWEST } from '@/common/newest'
import type { Linked } from '@/common/notices'
import { api } from '@/lib/api'
import { succeeded, type Paged, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { checkForm, empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { state, type Loose } from '@/store'
import { REPAIR_TYPES, toRecord, toRow, type RepairMember, type RepairRecord, type RepairRow } from './record'

const SWITCH_PAUSE = 500

/** The tabs. `status` is sent in the query; `count` is the field of the reply with the tab's badge. */
const TABS = [
  { value: 0, name: '未受理', status: '0,1', count: 'nodeal' },
  { value: 1, name: '维修中', status: '2', count: 'dealing' },
  { value: 2, name: '维修完', status: '3', count: 'dealed' },
  { value: 3, name: '已评价', status: '4', count: undefined },
] as const

export type Counts = Partial<Record<'nodeal' | 'dealing' | 'dealed', Loose>>

/** The `data` of the reply to `getRepairIndex`. */
export interface RepairList extends Counts, Linked {
  rows?: RepairRecord[]
  total?: Loose
  /** 1 if the member belongs to the repair staff. */
  repair?: Loose
  /** 1 if the member can see the view for repair staff. */
  look?: Loose
  repairmem?: RepairMember[]
}

export const tabBars = (counts: Counts) =>
  TABS.map(({ value, name, count }) => ({ value, name, badge: count && counts[count] }))

export const tabOf = (status: number) =>
  TABS.findIndex((tab) => tab.status.split(',').includes(String(status)))

export const TYPE_SHEET = ['全部', ...REPAIR_TYPES.map(({ text }) => text)]

interface Filters {
  navIndex: number
  /** The position in `TYPE_SHEET`. */
  typeIndex: number
  searchValue: string
  isRepairView: boolean
}

/** The query's fields for the filters. */
export function filterFields({ navIndex, typeIndex, searchValue, isRepairView }: Filters) {
  const selectTypes = typeIndex ? [REPAIR_TYPES[typeIndex - 1]] : REPAIR_TYPES
  return {
    status: TABS[navIndex].status,
    type: selectTypes.map(({ value }) => value).join(),
    tabs: JSON.stringify(TABS, ['value', 'status']),
    ...(searchValue && { [searchField(searchValue, isRepairView)]: searchValue }),
  }
}

function searchField(text: string, isRepairView: boolean): string {
  if (checkForm(text, 'phone')) return isRepairView ? 'mobile' : 'repaier'
  return Number(text) > 0 && Number(text) <= 5 ? 'evaluate' : 'location'
}

/** Returns a function that refuses, with a toast, to change tabs again too quickly. */
export function switchGuard(): () => boolean {
  let last = -Infinity
  return () => {
    const isAllowed = clock.now() - last >= SWITCH_PAUSE
    if (isAllowed) last = clock.now()
    else toast('不要频繁切换')
    return isAllowed
  }
}

/** Requests the tab that contains the report `msgid`. With `looks`, repair staff can also read other people's. */
function tabAround(query: { msgid?: Loose }, looks = false) {
  const { mem_id, school_id, role_id } = state.vuex_user.userInfo ?? {}
  const filters = filterFields({ navIndex: 0, typeIndex: 0, searchValue: '', isRepairView: looks })
  const member = { memid: mem_id, schoolid: school_id, unit_id: school_id, roleid: role_id }
  const flag = looks ? 'look' : ''
  return api.getRepairIndex<Paged<RepairRecord> & Linked>({ ...query, ...member, ...filters, flag })
}

/** Reads a report again. */
export const newestRecord = (id: Loose, looks?: boolean): Promise<Reply<RepairRecord>> =>
  findRow(id, (query) => tabAround(query, looks))

export const newestReport = (id: Loose, looks?: boolean): Promise<Reply<RepairRow>> =>
  convertReply(newestRecord(id, looks), toRow)

/** Whether the service says that the member's report no longer exists. */
export async function isDeleted(id: Loose): Promise<boolean> {
  const reply = await tabAround({ ...NEWEST, msgid: id })
  return succeeded(reply) && !empty(reply.data) && empty(reply.data.msgidable)
}

/** The facts on which a step or rating is based: a dripping tap may have become a burst pipe. */
export const reportFacts = (row: RepairRow) => ({
  地点: row.location,
  内容: toRecord(row).content,
  状态: TABS[tabOf(row.status)]?.name,
  维修人员: row.repaier,
})
