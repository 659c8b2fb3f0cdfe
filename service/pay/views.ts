/*
 * Shapes stored bills and collections into the flat records that are sent out, without changing
 * the stored ones. collectionView adds totals and bill views to what collectionHead returns, which
 * also works alone when no bills are needed.
 */
import { memberOf, nameOf } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { isPaid, JOIN } from './tables.ts'
import type { Bill, Collection, Goods } from './tables.ts'

const goodsText = (goods: Goods) => (Object.keys(goods).length ? JSON.stringify(goods) : '')
const takesPart = (bill: Bill) => bill.joinable === JOIN.takesPart
const sumOf = (bills: Bill[], field: 'pay_amount' | 'refunded') =>
  bills.reduce((sum, bill) => sum + bill[field], 0)

const classOf = (school: School, classid: number) => school.classes.find(({ id }) => id === classid)

/**
 * The undefined fields must follow the spread to override it; JSON then omits them. Of
 * `offlinecode`, a 0 or 1 and the person's name remain, the name only while `paycode` is empty.
 */
export function billView(school: School, bill: Bill) {
  return {
    ...bill,
    beforeMark: undefined,
    isHidden: undefined,
    offlinecode: undefined,
    offlinepay: bill.offlinecode ? 1 : 0,
    goods: goodsText(bill.goods),
    pay_status: bill.order_status,
    stuname: nameOf(school, bill.memcode),
    classnames: classOf(school, bill.classid)?.username,
    pay_name: nameOf(school, bill.paycode || bill.offlinecode),
    pay_expire_time: bill.pay_time,
    gender: memberOf(school, bill.memcode)?.gender,
  }
}

/**
 * A class that isn't found leaves an empty place between the commas, so the three joined lists
 * stay aligned.
 */
export function collectionHead(school: School, collection: Collection) {
  const classes = collection.classids.map((id) => classOf(school, id))
  return {
    ...collection,
    scope: 1,
    memname: nameOf(school, collection.memcode),
    goods: goodsText(collection.goods),
    endtime: collection.endtime || '',
    classids: collection.classids.join(),
    classnames: classes.map((entry) => entry?.username).join(),
    gradeids: classes.map((entry) => entry?.grade_id).join(),
  }
}

/** A collection with the totals of all `bills`. Its counts only include the `listed` ones, for that list's tabs. */
export function collectionView(school: School, collection: Collection, bills: Bill[], listed = bills) {
  // With ten listed bills, one declined and six paid, `num` is 6, `nonum` 3 and `nojoin` 1. A
  // refunded bill counts in `nonum`, as isPaid no longer holds.
  const joined = listed.filter(takesPart)
  const num = joined.filter(isPaid).length
  return {
    ...collectionHead(school, collection),
    total: sumOf(bills.filter(isPaid), 'pay_amount'),
    refund: sumOf(bills, 'refunded'),
    alltotal: sumOf(bills.filter(takesPart), 'pay_amount'),
    num,
    nonum: joined.length - num,
    nojoin: listed.length - joined.length,
    mems: listed.map((bill) => billView(school, bill)),
  }
}
