// The bills of a collection, as its teacher sees them.
import { guardiansOf } from '@/common/contacts'
import { getDateTime } from '@/lib/time'
import type { Loose } from '@/store'
import { sumYuan, toFen, toYuan } from './money'
import { studentName, studentsOf } from './people'
import {
  goodsOf,
  isDeclined,
  isMarked,
  isOrderRefunded,
  isPaid,
  isPaidCode,
  isRefundDone,
  isRefunded,
  isUnpaid,
  paidAt,
  takesPart,
  type BillState,
  type Collection,
} from './record'

export const TAB = { paid: 0, unpaid: 1, declined: 2 }

/** An item on a bill, with prices in yuan. The price is empty if the item was paid before its price changed. */
export type ChosenItem = { text: string; num: number; price: string }
export type MemberRow = BillState & { username: string; pay_amount: string; goods: ChosenItem[] }

export function memberRows(collection: Collection): MemberRow[] {
  const prices = new Map(goodsOf(collection.goods))
  return (collection.mems ?? []).map((bill) => {
    const chosen = goodsOf(bill.goods)
    // Bills contain quantities and the total, but no prices.
    const cost = chosen.reduce((sum, [name, num]) => sum + num * (prices.get(name) ?? 0), 0)
    const isCurrent = cost === bill.pay_amount
    return {
      ...bill,
      username: studentName(bill),
      pay_amount: toYuan(bill.pay_amount),
      goods: chosen.map(([text, num]) => ({ text, num, price: isCurrent ? toYuan(prices.get(text)) : '' })),
    }
  })
}

export const tabsOf = ({ num, nonum, nojoin }: Collection) =>
  [`已交(${num || 0})`, `未交(${nonum || 0})`, `不参与(${nojoin || 0})`].map((name, value) => ({
    value,
    name,
  }))

function isInTab(row: MemberRow, tab: number): boolean {
  if (tab === TAB.declined) return isDeclined(row)
  // A family that declined after its refund only counts as declined.
  if (isRefundDone(row)) return tab === TAB.unpaid && !isDeclined(row)
  return takesPart(row) && (tab === TAB.paid ? isPaid(row) : isUnpaid(row) || isOrderRefunded(row))
}

export function rowsOfTab(rows: MemberRow[], tab: number, search = ''): MemberRow[] {
  const changed = ({ update_time }: MemberRow) => (update_time ? getDateTime(update_time) : 0)
  return rows
    .filter((row) => isInTab(row, tab) && row.username.includes(search))
    .sort((a, b) => changed(b) - changed(a))
}

export const getOtherState = (row: MemberRow) => isPaidCode(row.pay_status) && isMarked(row)

export function getTime(row: MemberRow, tab: number): Loose | undefined {
  if (tab === TAB.unpaid && isUnpaid(row)) return undefined
  return paidAt(row) || (isRefunded(row) ? row.refund_time : undefined)
}

export function rowMenu(row: MemberRow, tab: number) {
  if (tab === TAB.paid) return [isMarked(row) ? '撤销' : '退款', '详情'] as const
  return ['其他方式支付', '打电话', ...(isRefunded(row) ? (['详情'] as const) : [])] as const
}

export function guardianPhones({ classid, memcode }: MemberRow) {
  const student = studentsOf(classid).find(({ uniquecode }) => uniquecode === memcode)
  return guardiansOf(student ?? {}).map(({ info: { username = '', mobile = '' }, relation }) => ({
    text: `${username}（${relation}）${mobile}`,
    mobile,
  }))
}

/** How often an item was paid for, and by whom. `total` is empty if a price isn't known. */
export type ItemSales = {
  text: string
  num: number
  total: string
  list: { username: string; num: number; total: string }[]
}

const lineTotal = ({ price, num }: ChosenItem): string => price && toYuan(toFen(price) * Math.trunc(num))

const getList = (paid: MemberRow[], name: string): ItemSales['list'] =>
  paid.flatMap(({ username, goods }) =>
    goods
      .filter(({ text }) => text === name)
      .map((item) => ({ username, num: item.num, total: lineTotal(item) })),
  )

/** The sales of each item and in total, in yuan. They may include items that are no longer offered. */
export function getGoodsList(collection: Collection): [goods: ItemSales[], total: string] {
  const paid = memberRows(collection).filter((row) => isPaidCode(row.pay_status) && !isRefunded(row))
  const offered = goodsOf(collection.goods).map(([name]) => name)
  const names = new Set([...offered, ...paid.flatMap(({ goods }) => goods.map(({ text }) => text))])
  const goods = [...names].map((text) => {
    const list = getList(paid, text)
    const totals = list.map(({ total }) => total)
    const num = list.reduce((sum, buyer) => sum + buyer.num, 0)
    return { text, num, total: totals.every(Boolean) ? sumYuan(totals) : '', list }
  })
  return [goods, sumYuan(paid.map(({ pay_amount }) => pay_amount))]
}

export const salesTable = (sales: ItemSales[], total: string) => [
  ...sales.map((item) => ({ ...item, total: item.total || '–' })),
  { text: '共计', num: sales.reduce((sum, { num }) => sum + num, 0), total },
]
