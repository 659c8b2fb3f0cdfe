// Amounts are in fen, as whole numbers.
import { nextId } from '../core/index.ts'
import type { School } from '../core/index.ts'

export const TYPE = { perHead: 1, perPerson: 2, items: 3, free: 4 }
export const STATUS = { open: 1, stopped: 3, completed: 4 }
export const ORDER = { unpaid: 1001, paid: 1004, refunded: 2003 }
export const REFUND = { none: 0, underWay: 2002, done: 1004 }
export const JOIN = { takesPart: 1, declined: 2 }

export const PAY_HOME = '/pages_tool/pay/index'

/** For a collection, the price of each item by name; for a bill, the quantities. */
export type Goods = Record<string, number>

export interface Collection {
  collection_id: number
  school_id: number
  /** the teacher who created it */
  memcode: string
  type: number
  collection_name: string
  content: string
  attach: string
  goods: Goods
  goodmin: number
  pay_amount: number
  classids: number[]
  /** 0 if there is no deadline */
  endtime: number
  joinable: number
  remarkable: number
  status: number
  create_time: number
}

export interface Bill {
  id: number
  collection_id: number
  /** the student's code */
  memcode: string
  classid: number
  /** the code of whoever paid it, or of the teacher who marked it as paid */
  paycode: string
  /** the code of the family member who registered a payment in cash */
  offlinecode: string
  order_status: number
  refund_status: number
  joinable: number
  pay_amount: number
  goods: Goods
  remark: string
  img: string
  pay_method: string
  pay_time: number
  update_time: number
  refund_time: number
  create_time: number
  refund_remark: string
  /** the amount that was refunded; kept even if the bill is paid in another way later */
  refunded: number
  /** Whether the family has removed it from their list. The school still sees it. */
  isHidden?: boolean
  /** The bill before a teacher marked it as paid, to restore it. */
  beforeMark?: Bill
}

/** What a payment page is for. */
export type Order = Pick<Bill, 'id' | 'paycode' | 'pay_amount' | 'goods' | 'remark'>

export interface PayTables {
  /** newest first */
  collections: Collection[]
  bills: Bill[]
  /** by the secret in the payment page's address */
  orders: Map<string, Order>
}

export const isUnpaid = (bill: Bill) => bill.order_status === ORDER.unpaid
export const isPaid = (bill: Bill) => bill.order_status === ORDER.paid

export const billsOf = (school: School, { collection_id }: Collection): Bill[] =>
  school.pay.bills.filter((bill) => bill.collection_id === collection_id)

export const costOf = (counts: Goods, prices: Goods): number =>
  Object.entries(counts).reduce((sum, [name, count]) => sum + count * prices[name], 0)

export type Debt = Pick<Bill, 'memcode' | 'classid' | 'pay_amount'>

export function newBill(
  school: School,
  { collection_id }: Collection,
  debt: Debt,
  time = school.clock.now(),
): Bill {
  return {
    id: nextId(school),
    collection_id,
    ...debt,
    paycode: '',
    offlinecode: '',
    order_status: ORDER.unpaid,
    refund_status: REFUND.none,
    joinable: JOIN.takesPart,
    goods: {},
    remark: '',
    img: '',
    pay_method: '',
    pay_time: 0,
    update_time: time,
    refund_time: 0,
    create_time: time,
    refund_remark: '',
    refunded: 0,
  }
}

/** Updates an unpaid bill after its collection has changed. Chosen items that no longer exist are removed. */
export function reprice(bill: Bill, { type, goods, pay_amount }: Collection, debt: Debt = bill) {
  bill.goods = Object.fromEntries(Object.entries(bill.goods).filter(([name]) => Object.hasOwn(goods, name)))
  if (type === TYPE.items) bill.pay_amount = costOf(bill.goods, goods)
  else bill.pay_amount = type === TYPE.perHead ? pay_amount : debt.pay_amount
  // Nothing remains of what the family wanted to pay in cash.
  if (!Object.keys(bill.goods).length) bill.offlinecode = ''
}

/** Why a collection can't be paid now; '' if it can. */
export function whyClosed(school: School, { status, endtime }: Collection): string {
  if (status !== STATUS.open) return '收款已停止'
  return endtime && endtime < school.clock.now() ? '已过截止时间，停止收款' : ''
}

/** Why the family can't pay a bill now; '' if they can. */
export function whyUnpayable(school: School, collection: Collection, bill: Bill): string {
  if (!isUnpaid(bill)) return isPaid(bill) ? '该账单已支付' : '该账单已退款'
  return bill.joinable === JOIN.declined ? '已选择不参与' : whyClosed(school, collection)
}
