// Shared by the forms for refunds, and for payments in cash.
import { sameId } from '@/common/list'
import type { Reply } from '@/lib/http'
import type { Loose } from '@/store'
import { toYuan } from './money'
import { readCollection, TYPE, type Bill } from './record'

/** `amount` is in yuan, and empty if the family chooses it itself. */
export type Due = Bill & { amount: string }

/**
 * Reads a bill. Unlike other forms, these send nothing without it, whatever the service answers: money is never booked on
 * a guess. So its refusal is passed on without the status, like a failure of the line.
 */
export async function readBill({ id, collection_id, classid }: Bill): Promise<Reply<Due>> {
  const { data, ...reply } = await readCollection({ collection_id, classid })
  const bill = data?.mems?.find((row) => sameId(row.id, id))
  if (!bill) return { msg: reply.msg || '订单不存在!' }
  return { ...reply, data: { ...bill, amount: data?.type === TYPE.free ? '' : toYuan(bill.pay_amount) } }
}

/**
 * Answers in place of the service if the money is booked already: the first reply got lost, or a colleague was faster. The
 * remark stays as it was sent then.
 */
export const bookedBefore = (remark: string, stored?: string): Reply<Loose> => ({
  status: 200,
  msg: remark && remark !== stored ? '账单已经处理，现在的修改没有提交' : '已经提交成功',
  data: 1,
})
