import { convertReply } from '@/common/newest'
import { withNumbers } from '@/common/numbers'
import { api } from '@/lib/api'
import { serviceClock } from '@/lib/service-clock'
import { getDateTime } from '@/lib/time'
import { empty, isRecord, parse } from '@/lib/utils'
import type { Loose } from '@/store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Emitted when a payment page closes after a change. */
    refreshPay: [changed: boolean]
  }
}

export const TYPE = { perHead: 1, perPerson: 2, items: 3, free: 4 }
export const STATUS = { open: 1, stopped: 3, completed: 4 }

/** A list, which the service may also send as an object with positions as keys. */
export type Listed<Entry> = Entry[] | Record<string, Entry>

/** A student's bill. Amounts are in fen. */
export type Bill = {
  id: Loose
  collection_id?: Loose
  memcode?: string
  stuname?: string
  classid?: Loose
  classnames?: string
  /** The code of whoever paid it, or marked it as paid. */
  paycode?: string
  order_status?: number
  pay_status?: number
  refund_status?: number
  /** 1 if they take part, 2 if they have declined. */
  joinable?: number
  pay_amount?: number
  /** The quantity of each item, as JSON. */
  goods?: string
  remark?: string
  img?: string
  gender?: Loose
  pay_method?: string
  /** 1 if the family wants to pay in cash. */
  offlinepay?: number
  pay_name?: string
  pay_time?: Loose
  update_time?: Loose
  refund_time?: Loose
  create_time?: Loose
  refund_remark?: string
  pay_expire_time?: Loose
}

/** A payment collected by a head teacher. Amounts are in fen. */
export type Collection = {
  collection_id: Loose
  type?: number
  status?: Loose
  collection_name?: string
  content?: string
  attach?: string
  /** The price of each item, as JSON. */
  goods?: string
  goodmin?: number
  pay_amount?: Loose
  classids?: string
  classnames?: string
  mems?: Bill[]
  create_time?: Loose
  endtime?: Loose
  /** 1 if it can be declined. */
  joinable?: number
  /** 1 if the payer has to write a remark. */
  remarkable?: number
  /** The code of the teacher who created it. */
  memcode?: string
  memname?: string
  total?: number
  refund?: Loose
  alltotal?: Loose
  num?: Loose
  nonum?: Loose
  nojoin?: Loose
}

/** A bill without its items and amount, whose form differs between pages. */
export type BillState = Omit<Bill, 'goods' | 'pay_amount'>

export const listOf = <Entry>(entries?: Listed<Entry>): Entry[] => Object.values(entries ?? {})

export const toBill = <Row extends Bill>(bill: Row) =>
  withNumbers(bill, 'order_status', 'pay_status', 'refund_status', 'joinable', 'pay_amount', 'offlinepay')

export const toCollection = (collection: Collection): Collection => ({
  ...withNumbers(collection, 'type', 'goodmin', 'joinable', 'remarkable', 'total'),
  mems: listOf(collection.mems).map(toBill),
})

export const readCollection = (query: object) =>
  convertReply(api.collectionView<Collection>(query), toCollection)

/** The names of items with their prices or quantities. */
export function goodsOf(text?: string): [name: string, value: number][] {
  const goods = parse<unknown>(text, {})
  return isRecord(goods) ? Object.entries(goods).map(([name, value]) => [name, Number(value) || 0]) : []
}

export const isPaidCode = (status?: number) => status === 1004 || status === 1006
export const isUnpaid = (bill: Pick<Bill, 'order_status'>) => bill.order_status === 1001
export const isPaid = (bill: BillState) => isPaidCode(bill.order_status)
export const isOrderRefunded = (bill: BillState) => bill.order_status === 2003
export const isRefundDone = (bill: BillState) => bill.refund_status === 1004
export const isRefunded = (bill: BillState) => isOrderRefunded(bill) || isRefundDone(bill)
export const isRefunding = (bill: BillState) => bill.refund_status === 2002
export const takesPart = (bill: BillState) => bill.joinable === 1
export const isDeclined = (bill: Pick<Bill, 'joinable'>) => bill.joinable === 2
/** Whether the family wants to pay in cash, but hasn't yet. */
export const isPledged = (bill: BillState) => isUnpaid(bill) && bill.offlinepay === 1
/** Whether a teacher has marked it as paid. */
export const isMarked = (bill: BillState) => Boolean(bill.paycode?.startsWith('usr'))

export const paidAt = (bill: BillState) => (isMarked(bill) && bill.pay_time) || bill.update_time

export const isOpen = (collection?: Collection) => Number(collection?.status) === STATUS.open
export const isOverdue = (collection?: Collection) =>
  !empty(collection?.endtime) && getDateTime(collection?.endtime) < serviceClock.now()

export const isPayNotice = (notice?: { _type?: unknown }) =>
  notice?._type === 'Electronic.Pay' || notice?._type === 'Electronic.Collection'
