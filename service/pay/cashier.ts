// Replaces a payment provider's page. Everybody with its address can pay; no real money is involved.
import { randomUUID } from 'node:crypto'
import { escapeMarkup, text } from '../core/index.ts'
import type { OpenCall, Pages } from '../core/index.ts'
import { announceChange } from './access.ts'
import { costOf, ORDER, TYPE, whyUnpayable } from './tables.ts'
import type { Bill, Collection, Order } from './tables.ts'

const STYLE = `
body { margin: 0; padding: 64px 24px; background: #f5f6f8; color: #1f2430; font: 16px system-ui; text-align: center }
h1 { font-size: 32px }
p { color: #5d6472 }
button { width: 100%; height: 48px; margin-top: 12px; border: 0; border-radius: 24px; background: #fff; font: inherit }
button:first-child { background: #5784f7; color: #fff }`

/**
 * body goes in as markup, so a caller must escape text from users first.
 */
const page = (body: string) => `<!doctype html><html lang="zh-CN"><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1"><link rel="icon" href="data:,">
<title>收银台</title><style>${STYLE}</style>${body}</html>`

const outcome = (message: string) => page(`<h2>${message}</h2><p>请关闭本页，返回应用。</p>`)

/**
 * Keeps the order under a random key and returns the page address with it. One bill can have
 * several orders at once: whichever is paid first settles the bill, and withOrder turns the others
 * away.
 */
export function openCashier({ school, origin }: OpenCall, order: Order): string {
  const secret = randomUUID()
  school.pay.orders.set(secret, order)
  return `${origin}/cashier?order=${secret}`
}

/** Whether an order is still valid: the teacher may change the prices while its page is open. */
function isCurrent(order: Order, { type, goods }: Collection, bill: Bill): boolean {
  if (type === TYPE.free) return true
  // Items are priced again from the order's own choice, since the bill gets that choice on
  // payment. An order for 1234 is out of date once the price is 2000.
  return order.pay_amount === (type === TYPE.items ? costOf(order.goods, goods) : bill.pay_amount)
}

/** Shows a page for an order that can still be paid. Otherwise, the page says why it can't. */
function withOrder(show: (call: OpenCall, order: Order, collection: Collection, bill: Bill) => string) {
  return (call: OpenCall) => {
    // The rows are looked up on each request, so a change made after the page was opened counts. A
    // missing order leaves the rest undefined, and a single check covers all three.
    const { orders, bills, collections } = call.school.pay
    const order = orders.get(text(call.params.order))
    const bill = bills.find(({ id }) => id === order?.id)
    const collection = collections.find(({ collection_id }) => collection_id === bill?.collection_id)
    if (!order || !bill || !collection) return outcome('订单已失效')
    const obstacle = whyUnpayable(call.school, collection, bill)
    if (obstacle) return outcome(obstacle)
    return isCurrent(order, collection, bill)
      ? show(call, order, collection, bill)
      : outcome('金额已变更，请重新付款')
  }
}

export const cashier: Pages = {
  'GET /cashier': withOrder(({ params }, order, collection) => {
    // A POST form keeps the query of its action, so the order key travels there without a hidden
    // field.
    const query = `?order=${escapeMarkup(text(params.order))}`
    return page(`<p>${escapeMarkup(collection.collection_name)}</p><h1>￥${(order.pay_amount / 100).toFixed(2)}</h1>
<form method="post"><button formaction="/cashier/pay${query}">付款</button>
<button formaction="/cashier/cancel${query}">取消</button></form><p>演示收银台，不会产生真实扣款。</p>`)
  }),

  'POST /cashier/pay': withOrder((call, order, collection, bill) => {
    const now = call.school.clock.now()
    // Copies the order's goods, amount, remark and payer onto the bill. The order stays in the
    // map, but a repeated POST fails in withOrder because the bill is no longer payable.
    Object.assign(bill, order, {
      order_status: ORDER.paid,
      pay_method: '在线支付',
      pay_time: now,
      update_time: now,
    })
    announceChange(call, 'Pay', collection, [bill])
    return outcome('支付成功')
  }),

  'POST /cashier/cancel': withOrder(({ school, params }) => {
    // Just the order goes; the bill was untouched and can be paid through a new one.
    school.pay.orders.delete(text(params.order))
    return outcome('已取消支付')
  }),
}
