/*
 * Handles requests on single bills, from the payer's side (listing, paying, declining, hiding) and
 * the teacher's (refunding, marking as paid by other means). A request first finds a bill that the
 * caller may pay or manage, then refuses whatever its state forbids, and writes last. Writes go
 * through change, apart from hiding, so that the update time and the announcement go along. An
 * online payment writes nothing here: pay leaves an order with the cashier, which settles the bill
 * later.
 */
import { dateText, Done, nameOf, notify, pageOf, passes, record, refuse, text, whole } from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { announceChange, collectionOf, familiesOf, managedBill, ownBill, ownBills } from './access.ts'
import { openCashier } from './cashier.ts'
import {
  costOf,
  isPaid,
  isUnpaid,
  JOIN,
  ORDER,
  PAY_HOME,
  REFUND,
  reprice,
  STATUS,
  TYPE,
  whyClosed,
  whyUnpayable,
} from './tables.ts'
import type { Bill, Collection } from './tables.ts'
import { exact, positive } from './terms.ts'
import { billView, collectionHead } from './views.ts'

/**
 * Takes a record of item names and counts, and prices it from the collection, so a sent total has
 * no effect. With prices of 书本 10 and 校服 20, one of both gives 30. Items with count 0 are left out
 * of the stored goods.
 */
function chosenItems({ goods: prices, goodmin }: Collection, sent: unknown) {
  // hasOwn keeps inherited names such as toString from passing as items.
  const counts = Object.entries(record(sent)).map(([name, count]): [string, number] => [
    Object.hasOwn(prices, name) ? name : refuse('缴费项目已变更，请刷新页面'),
    exact(count, '数量不正确'),
  ])
  if (counts.reduce((sum, [, count]) => sum + count, 0) < goodmin) refuse(`最少选择${goodmin}项!`)
  const goods = Object.fromEntries(counts.filter(([, count]) => count))
  return { goods, pay_amount: exact(costOf(goods, prices), '金额过大') }
}

/** The amount to pay. The payer can only choose it if the collection leaves it open. */
function dueOf(collection: Collection, bill: Bill, params: Fields) {
  if (collection.type === TYPE.items) return chosenItems(collection, params.goods)
  const isFree = collection.type === TYPE.free
  return {
    goods: {},
    pay_amount: isFree ? positive(params.pay_amount, '支付金额必须大于0') : bill.pay_amount,
  }
}

/**
 * Writes to the given bill at once, so callers must have made their refusals before. The update
 * time comes last in the assign and wins over one in changes, such as the old one in a restored
 * snapshot.
 */
function change(call: Call, collection: Collection, bill: Bill, changes: Partial<Bill>, message: string) {
  Object.assign(bill, changes, { update_time: call.school.clock.now() })
  announceChange(call, 'Pay', collection, [bill])
  return new Done(message, 1)
}

/**
 * Derived from a stored time and the bill's id, so a repeated look gives the same number. Bill 42
 * ends in 00000042; an id beyond eight digits is kept whole.
 */
const tradeNumber = (prefix: string, time: number, { id }: Bill) =>
  `${prefix}${dateText(time).replaceAll('-', '')}${String(id).padStart(8, '0')}`

/**
 * otherPay puts the code of the member who marks into paycode, and look and refund take this
 * prefix as the sign of such a mark.
 */
const isMarked = (bill: Bill) => bill.paycode.startsWith('usr')

export const bills: Family = {
  'GET /Electronic.Pay/index': (call) => {
    const { params, school, member } = call
    // Splits the list in two: the open status asks for unpaid bills of open collections, and
    // another value for the rest.
    const wantsDue = text(params.status) === String(STATUS.open)
    const rows = ownBills(school, member)
      .map((bill) => ({ bill, collection: collectionOf(call, bill.collection_id) }))
      .filter(
        ({ bill, collection }) =>
          (isUnpaid(bill) && collection.status === STATUS.open) === wantsDue &&
          // Show a hidden bill again if it can be paid, or if it was paid.
          !(bill.isHidden && isUnpaid(bill) && whyUnpayable(school, collection, bill)) &&
          passes(params.classid, bill.classid) &&
          collection.collection_name.includes(text(params.order_name)),
      )
      .sort((a, b) => b.bill.create_time - a.bill.create_time || b.bill.id - a.bill.id)
      .map(({ bill, collection }) => ({
        ...billView(school, bill),
        order_name: collection.collection_name,
        collection: [collectionHead(school, collection)],
      }))
    return pageOf(rows, params)
  },

  'POST /Electronic.Pay/pay': (call) => {
    const { params, school, member } = call
    const { bill, collection } = ownBill(call, params.id)
    const obstacle = whyUnpayable(school, collection, bill)
    if (obstacle) refuse(obstacle)
    const due = { ...dueOf(collection, bill, params), remark: text(params.remark).trim() }
    // An offline payment is just a pledge: the bill stays unpaid until a teacher uses otherPay.
    if (whole(params.offlinepay) === 1) {
      if (collection.type !== TYPE.items) refuse('该收款不支持线下支付')
      const registered = { ...due, offlinecode: member.uniquecode }
      return change(call, collection, bill, registered, '已登记，请线下交款给老师')
    }
    if (collection.remarkable && !due.remark) refuse('请输入备注！')
    // due is stored with the order, not on the bill, so an abandoned page leaves the bill as it
    // was.
    return { url: openCashier(call, { id: bill.id, paycode: member.uniquecode, ...due }) }
  },

  'POST /Electronic.Pay/nojoin': (call) => {
    const { params, school } = call
    const { bill, collection } = ownBill(call, params.id)
    const rejoins = whole(params.joinable) === JOIN.takesPart
    // A refunded bill is neither paid nor unpaid, so it is checked with endtime 0 in place of the
    // real deadline. The result waits until isPaid has been checked, so that a paid bill gets its
    // own message.
    const obstacle = whyClosed(school, isUnpaid(bill) ? collection : { ...collection, endtime: 0 })
    if (isPaid(bill)) refuse('该账单已支付')
    if (obstacle) refuse(obstacle)
    if (rejoins) return change(call, collection, bill, { joinable: JOIN.takesPart, remark: '' }, '参与成功')
    // Rejoining has returned by now, so it doesn't depend on the collection's joinable.
    if (!collection.joinable) refuse('该收款必须参加')
    const remark = text(params.remark).trim() || refuse('请输入原因!')
    return change(call, collection, bill, { joinable: JOIN.declined, remark, offlinecode: '' }, '不参与成功')
  },

  'POST /Electronic.Pay/delete': (call) => {
    const { bill, collection } = ownBill(call, call.params.ids)
    if (!isUnpaid(bill) || !whyUnpayable(call.school, collection, bill)) refuse('该账单不可删除')
    bill.isHidden = true
    return new Done('删除成功', 1)
  },

  'GET /Electronic.Pay/look': (call) => {
    const { params, school, member } = call
    // managedBill runs just when the caller has no such bill of their own, so its refusal can't
    // block a payer.
    const bill = ownBills(school, member).find(({ id }) => id === whole(params.id)) ?? managedBill(call).bill
    if (isUnpaid(bill) || isMarked(bill)) refuse('没有交易记录')
    const numbers = {
      channel_seq_no: tradeNumber('10', bill.pay_time, bill),
      qzt_channel_pay_request_no: tradeNumber('20', bill.pay_time, bill),
      pay_channel_trade_no: tradeNumber('42', bill.pay_time, bill),
      ...(bill.refund_time && {
        refund_seq_no: tradeNumber('50', bill.refund_time, bill),
        out_refund_request_no: tradeNumber('60', bill.refund_time, bill),
      }),
    }
    return { ...numbers, pay_list: [numbers] }
  },

  'POST /Electronic.Pay/refund': (call) => {
    const { bill, collection } = managedBill(call)
    if (!isPaid(bill) || isMarked(bill)) refuse('只有在线支付的账单可以退款')
    if (bill.refund_status === REFUND.underWay) refuse('退款正在处理中')
    // A missing remark refuses while this object is built, before the notice goes out or the bill
    // changes. The sum is kept apart in refunded, because a later mark on a free collection sets
    // pay_amount to 0.
    const refund = {
      order_status: ORDER.refunded,
      refund_status: REFUND.done,
      refund_time: call.school.clock.now(),
      refund_remark: text(call.params.refund_remark).trim() || refuse('请输入退款说明!'),
      refunded: bill.pay_amount,
    }
    notify(call, familiesOf(call.school, [bill]), {
      title: '退款通知',
      content: `${nameOf(call.school, bill.memcode)}的“${collection.collection_name}”已退款：${refund.refund_remark}`,
      url: PAY_HOME,
    })
    return change(call, collection, bill, refund, '退款成功')
  },

  'POST /Electronic.Pay/otherPay': (call) => {
    const { params, school, member } = call
    const { bill, collection } = managedBill(call)
    if (isPaid(bill)) refuse('该账单已支付')
    if (bill.joinable === JOIN.declined) refuse('该学生不参与')
    if (collection.status === STATUS.completed) refuse('收款已完成')
    if (collection.type === TYPE.items && !Object.keys(bill.goods).length) refuse('请等待家长选择项目！')
    // beforeMark is a copy of the bill for otherDel to restore. A marked bill counts as paid and
    // is refused above, so snapshots don't nest.
    const mark = {
      beforeMark: { ...bill },
      // A refunded donation says nothing about what was given in cash.
      pay_amount: collection.type === TYPE.free ? 0 : bill.pay_amount,
      order_status: ORDER.paid,
      refund_status: REFUND.none,
      refund_time: 0,
      paycode: member.uniquecode,
      pay_method: '其他方式',
      pay_time: school.clock.now(),
      remark: text(params.remark).trim() || bill.remark,
      img: text(params.img),
    }
    return change(call, collection, bill, mark, '标记成功')
  },

  'POST /Electronic.Pay/otherDel': (call) => {
    const { bill, collection } = managedBill(call)
    if (collection.status === STATUS.completed) refuse('收款已完成')
    // The assign in change can't remove a key, so beforeMark is overwritten with undefined; a
    // second otherDel then finds no mark.
    const restored = { ...(bill.beforeMark ?? refuse('该账单没有标记')), beforeMark: undefined }
    // The price may have changed while the bill was marked as paid.
    if (isUnpaid(restored)) reprice(restored, collection)
    return change(call, collection, bill, restored, '撤销成功')
  },
}
