import { minuteText } from '@/common/times'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { hasAmount } from './money'
import { studentName } from './people'
import { isMarked, isPaid, isRefunded, isRefunding, isUnpaid, paidAt, type BillState } from './record'

/** The payment provider's ids for a payment or refund. */
export type Trade = {
  channel_seq_no?: string
  qzt_channel_pay_request_no?: string
  pay_channel_trade_no?: string
  refund_seq_no?: string
  out_refund_request_no?: string
  pay_list?: Trade[]
}

const LOOK = { refund: 3, payment: 4 }

/** Loads the payment's details, which only exist if the bill was paid online. */
export async function getDetailData(bill: BillState): Promise<Trade> {
  if (isUnpaid(bill) || !bill.paycode || isMarked(bill) || !(isRefunded(bill) || isPaid(bill))) return {}
  const reply = await api.payLook<Trade>({ id: bill.id, type: isRefunded(bill) ? LOOK.refund : LOOK.payment })
  if (succeeded(reply) && reply.data) return reply.data
  toast(reply.msg)
  return {}
}

export function paymentState(bill: BillState): string {
  if (!minuteText(bill.refund_time)) return '支付成功'
  return isRefunding(bill) ? '退款中' : ''
}

export interface Receipt {
  bill: BillState
  /** In yuan. */
  amount: string
  items: string
  trade: Trade
}

export type Line = [label: string, value?: string]

/** Cash for a collection with a free amount has none: the teacher's remark says what was given. */
const amountText = (amount: string) => (hasAmount(amount) ? `￥${amount}` : '')

export const paymentLines = ({ bill, amount, items, trade }: Receipt): Line[] => [
  ['姓名：', studentName(bill)],
  ['支付金额：', amountText(amount)],
  ['支付时间：', minuteText(paidAt(bill))],
  ['支付项目：', items],
  ['支付备注：', bill.remark],
  ['支付方式：', bill.pay_method],
  ['支付单号：', trade.channel_seq_no],
  ['商户单号：', trade.qzt_channel_pay_request_no],
  ['通道单号：', trade.pay_channel_trade_no],
]

export const refundLines = ({ bill, amount, items, trade }: Receipt): Line[] => [
  ['姓名：', studentName(bill)],
  ['退款金额：', amountText(amount)],
  ['退款时间：', minuteText(bill.refund_time)],
  ['退款项目：', items],
  ['退款说明：', bill.refund_remark],
  ['退款流水号：', trade.refund_seq_no],
  ['退款请求号：', trade.out_refund_request_no],
]
