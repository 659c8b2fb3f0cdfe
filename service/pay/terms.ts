// Reads the form for creating or changing a collection.
import { list, moment, record, records, refuse, studentsOf, text, whole } from '../core/index.ts'
import type { Call, Fields } from '../core/index.ts'
import { headsClass } from './access.ts'
import { TYPE } from './tables.ts'
import type { Bill, Debt, Goods } from './tables.ts'

/** Reads a whole number from 0, limited so that sums are exact. Other values are refused rather than rounded. */
export const exact = (value: unknown, message: string): number =>
  /^\d{1,9}$/.test(text(value)) ? Number(value) : refuse(message)

export const positive = (value: unknown, message: string): number => exact(value, message) || refuse(message)

function pricesOf(goods: unknown): Goods {
  const prices = Object.entries(record(goods)).map(([name, price]): [string, number] => [
    name.trim() || refuse('物品名称不能为空'),
    exact(price, `“${name}”的单价不正确`),
  ])
  return prices.some(([, price]) => price) ? Object.fromEntries(prices) : refuse('请设置项目')
}

export function termsOf(params: Fields, type: number) {
  return {
    collection_name: text(params.collection_name).trim() || refuse('请输入标题'),
    content: text(params.content),
    attach: text(params.attach),
    goods: type === TYPE.items ? pricesOf(params.goods) : {},
    goodmin: Math.max(whole(params.goodmin), 1),
    pay_amount: type === TYPE.perHead ? positive(params.pay_amount, '金额不正确') : 0,
    endtime: moment(params.endtime),
    joinable: whole(params.joinable, 1) ? 1 : 0,
    remarkable: whole(params.remarkable, 1) ? 1 : 0,
  }
}

/**
 * Who has to pay and how much. Codes of people who aren't in the class are ignored, unless they were billed before they
 * left.
 */
export function debtsOf(
  { params, school, member }: Call,
  type: number,
  perHead: number,
  billed: Bill[] = [],
): Debt[] {
  const debts = records(params.mems).flatMap((entry) => {
    const classid = whole(entry.classid)
    if (!headsClass(school, member, classid)) refuse('只能向自己担任班主任的班级收款')
    const students = [
      ...studentsOf(school, classid).map(({ uniquecode }) => uniquecode),
      ...billed.filter((bill) => bill.classid === classid).map(({ memcode }) => memcode),
    ]
    const chosen = list(entry.memcodes)
    return (chosen.length || type === TYPE.perPerson ? chosen : students)
      .map((choice) => choice.split('|'))
      .filter(([memcode]) => students.includes(memcode))
      .map(([memcode, amount]) => ({
        memcode,
        classid,
        pay_amount: type === TYPE.perPerson ? positive(amount, '金额不正确') : perHead,
      }))
  })
  // A student in two of the classes only pays once.
  return debts.filter((debt, at) => debts.findIndex(({ memcode }) => memcode === debt.memcode) === at)
}
