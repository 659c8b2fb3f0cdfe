import { toFen, toYuan } from './money'
import {
  goodsOf,
  isOpen,
  isOrderRefunded,
  isOverdue,
  isUnpaid,
  takesPart,
  TYPE,
  type Bill,
  type Collection,
} from './record'

/** An item to choose. `price` is in fen. */
export type Item = { name: string; price: number; count: number }

/** The payer's choice: quantities of items, or a free amount in yuan. */
export type Choice = { goods: Item[]; amount: string }

/** The stored choice. After a reload an unsaved one is kept, but with current prices. */
export function choiceOf(collection: Collection, bill: Bill, unsent?: Choice): Choice {
  const counts = new Map(unsent ? unsent.goods.map(({ name, count }) => [name, count]) : goodsOf(bill.goods))
  return {
    goods: goodsOf(collection.goods).map(([name, price]) => ({ name, price, count: counts.get(name) ?? 0 })),
    amount: unsent?.amount ?? (bill.pay_amount ? toYuan(bill.pay_amount) : ''),
  }
}

/** The amount to pay, in fen. */
export function dueOf({ type }: Collection, bill: Bill, { goods, amount }: Choice): number {
  if (type === TYPE.items) return goods.reduce((sum, { price, count }) => sum + price * count, 0)
  return (type === TYPE.free ? toFen(amount) : bill.pay_amount) || 0
}

export const countsText = (goods: Item[]): string =>
  JSON.stringify(
    Object.fromEntries(goods.filter(({ count }) => count).map(({ name, count }) => [name, count])),
  )

/** Reads a quantity. If it isn't a whole number from 0 on, the old one is kept. */
export const typedCount = (text: string, old: number): number => (/^\d{1,9}$/.test(text) ? Number(text) : old)

export function closedText(collection: Collection, bill: Bill): string {
  if (!isUnpaid(bill)) return ''
  if (!isOpen(collection)) return '收款已停止'
  return isOverdue(collection) ? '已过截止时间，停止收款' : ''
}

export const mayPay = (collection: Collection, bill: Bill): boolean =>
  takesPart(bill) && isUnpaid(bill) && !closedText(collection, bill)

export const mayDecline = (collection: Collection, bill: Bill): boolean =>
  collection.joinable === 1 &&
  isOpen(collection) &&
  (isOrderRefunded(bill) || (isUnpaid(bill) && !isOverdue(collection)))
