/*
 * Lets a teacher raise, edit, stop, resume, complete and delete fees, and lists them with their
 * bills. A collection holds the terms, and a bill for each member who owes holds the amount, so
 * raising, editing and deleting must change both tables together. termsOf and debtsOf turn the
 * form into terms and debts before anything is written, so a refused form leaves the tables alone.
 * Writes end with announceChange, once the rows have their new state.
 */
import {
  Done,
  list,
  nextId,
  pageOf,
  passes,
  refuse,
  removeRow,
  settleTask,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, School } from '../core/index.ts'
import {
  announceChange,
  collectingLetter,
  collectionOf,
  FIRST_FEE,
  headsClass,
  inform,
  managedCollection,
  manages,
  ownBills,
  tellOfChange,
} from './access.ts'
import { billsOf, isUnpaid, newBill, reprice, STATUS, TYPE } from './tables.ts'
import type { Bill, Collection, Debt } from './tables.ts'
import { debtsOf, termsOf } from './terms.ts'
import { collectionView } from './views.ts'

const NOBODY = '没有需要缴费的学生'

const classesIn = (debts: Debt[]) => [...new Set(debts.map(({ classid }) => classid))]

/**
 * Adds a bill for each debt without looking for an existing one, so update must filter out members
 * who have one.
 */
function issueBills(school: School, collection: Collection, debts: Debt[]) {
  school.pay.bills.push(...debts.map((debt) => newBill(school, collection, debt)))
}

function update(call: Call) {
  const { params, school, member } = call
  const collection = managedCollection(call, params.collection_id)
  if (collection.status !== STATUS.open) refuse('收款已停止，不可修改')
  const terms = termsOf(params, collection.type)
  const before = billsOf(school, collection)
  const debts = debtsOf(call, collection.type, terms.pay_amount, before)
  const debtOf = (bill: Bill) => debts.find(({ memcode }) => memcode === bill.memcode)
  // The form only contains the editor's own classes, so leave the others unchanged.
  const dropped = before.filter(
    (bill) => isUnpaid(bill) && !debtOf(bill) && headsClass(school, member, bill.classid),
  )
  // Having no debts is not enough to refuse: a settled bill or one from another head's class may
  // remain. The edit is refused if it would leave no bill at all.
  if (!debts.length && dropped.length === before.length) refuse(NOBODY)

  Object.assign(collection, terms)
  // The removal comes first so that the loop below reprices just the bills that remain.
  for (const bill of dropped) removeRow(school.pay.bills, bill)
  for (const bill of billsOf(school, collection).filter(isUnpaid)) {
    // Read before reprice, which changes the bill in place and can clear the pledge.
    const { offlinecode, pay_amount } = bill
    // A bill of a class that the editor doesn't head may have no debt here, so reprice then gets
    // undefined.
    reprice(bill, collection, debtOf(bill))
    // The family still knows the old amount, and may have it ready in cash.
    if (offlinecode && bill.pay_amount !== pay_amount) tellOfChange(call, bill, collection)
  }
  // Compares with before, settled bills included, so a member who has paid or been refunded gets
  // no second bill.
  issueBills(
    school,
    collection,
    debts.filter((debt) => !before.some(({ memcode }) => memcode === debt.memcode)),
  )
  const after = billsOf(school, collection)
  // Taken from the bills, not from the form, so a class whose bills are settled stays listed.
  collection.classids = classesIn(after)
  announceChange(call, 'Collection', collection, [...after, ...dropped])
  return new Done('修改成功', collection.collection_id)
}

function setStatus(call: Call, status: number, message: string) {
  const collection = managedCollection(call, call.params.collection_id)
  if (collection.status === STATUS.completed) refuse('收款已完成')
  // Setting open on a collection that is already open sends no second letter.
  const isResumed = status === STATUS.open && collection.status !== status
  collection.status = status
  if (isResumed) inform(call, [call.member], collectingLetter(collection))
  announceChange(call, 'Collection', collection)
  return new Done(message, 1)
}

export const collections: Family = {
  'GET /Electronic.Collection/index': ({ params, school, member }) => {
    const wanted = school.pay.collections.filter(
      (collection) =>
        manages(school, member, collection) &&
        passes(params.status, collection.status) &&
        passes(params.type, collection.type) &&
        collection.classids.some((id) => passes(params.classids, id)) &&
        collection.collection_name.includes(text(params.collection_name)),
    )
    // Pages first, so that bills are gathered just for the rows that are shown.
    const { rows, total } = pageOf(wanted, params)
    return { rows: rows.map((row) => collectionView(school, row, billsOf(school, row))), total }
  },

  'GET /Electronic.Collection/view': (call) => {
    const { params, school, member } = call
    const collection = collectionOf(call, params.collection_id)
    const own = ownBills(school, member)
    const isManager = manages(school, member, collection)
    // includes compares by identity, so ownBills and billsOf must hand out the same objects, not
    // copies.
    const bills = billsOf(school, collection).filter((bill) => isManager || own.includes(bill))
    if (!isManager && !bills.length) refuse('订单不存在')
    return collectionView(
      school,
      collection,
      bills,
      bills.filter(({ classid }) => passes(params.classid, classid)),
    )
  },

  'POST /Electronic.Collection/add': (call) => {
    const { params, school, member } = call
    const type = whole(params.type)
    if (!Object.values(TYPE).includes(type)) refuse('请选择类型')
    const terms = termsOf(params, type)
    const debts = debtsOf(call, type, terms.pay_amount)
    if (!debts.length) refuse(NOBODY)
    const collection = {
      collection_id: nextId(school),
      school_id: member.school_id,
      memcode: member.uniquecode,
      type,
      ...terms,
      classids: classesIn(debts),
      status: STATUS.open,
      create_time: school.clock.now(),
    }
    // index doesn't sort, so adding at the front puts the newest collection first.
    school.pay.collections.unshift(collection)
    issueBills(school, collection, debts)
    inform(call, [member], collectingLetter(collection))
    settleTask(call, FIRST_FEE, ({ uniquecode }) => uniquecode !== member.uniquecode)
    announceChange(call, 'Collection', collection)
    return new Done('发布成功', collection.collection_id)
  },

  'POST /Electronic.Collection/update': update,

  'POST /Electronic.Collection/delete': (call) => {
    const { params, school } = call
    // The whole list is loaded and checked before the first removal, so one collection that can't
    // go keeps the others too.
    const doomed = list(params.collection_ids).map((id) => managedCollection(call, id))
    if (!doomed.length) refuse('收款不存在')
    // A refunded bill proves the refund.
    if (doomed.some((collection) => !billsOf(school, collection).every(isUnpaid)))
      refuse('已有学生支付,不可删除!')
    for (const collection of doomed) {
      // Gathered before the removal, because announceChange needs them and billsOf would find none
      // afterwards.
      const bills = billsOf(school, collection)
      for (const bill of bills) removeRow(school.pay.bills, bill)
      removeRow(school.pay.collections, collection)
      announceChange(call, 'Collection', collection, bills)
    }
    return new Done('删除成功', 1)
  },

  'POST /Electronic.Collection/stoppay': (call) => {
    const status = whole(call.params.status)
    if (status === STATUS.open) return setStatus(call, status, '恢复成功')
    // Completing isn't accepted here; endpay does that, and setStatus lets nothing follow it.
    return status === STATUS.stopped ? setStatus(call, status, '终止成功') : refuse('状态不正确')
  },

  'POST /Electronic.Collection/endpay': (call) => setStatus(call, STATUS.completed, '收款已完成'),
}
