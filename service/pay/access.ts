// Decides who can see and change payments, and who is notified of changes.
import {
  announce,
  childrenOf,
  fileLetter,
  found,
  guardiansOf,
  nameOf,
  notify,
  ofMySchool,
  refuse,
  settleTask,
  whole,
} from '../core/index.ts'
import type { Call, Letter, Member, OpenCall, School } from '../core/index.ts'
import { billsOf, PAY_HOME, STATUS, whyUnpayable } from './tables.ts'
import type { Bill, Collection } from './tables.ts'

export const headsClass = (school: School, member: Member, classid: number): boolean =>
  school.classes.some(({ id, headers }) => id === classid && headers.includes(member.mem_id))

export const manages = (school: School, member: Member, { memcode, classids }: Collection): boolean =>
  memcode === member.uniquecode || classids.some((id) => headsClass(school, member, id))

/** The bills of a student, or of a parent's children. */
export function ownBills(school: School, member: Member): Bill[] {
  const codes = [member, ...childrenOf(school, member)].map(({ uniquecode }) => uniquecode)
  return school.pay.bills.filter(({ memcode }) => codes.includes(memcode))
}

export function collectionOf({ school, member }: Call, id: unknown): Collection {
  const collections = ofMySchool(school.pay.collections, member)
  return collections.find(({ collection_id }) => collection_id === whole(id)) ?? refuse('收款不存在')
}

export function managedCollection(call: Call, id: unknown): Collection {
  const collection = collectionOf(call, id)
  return manages(call.school, call.member, collection) ? collection : refuse('无权管理该收款')
}

export function ownBill(call: Call, id: unknown) {
  const bill = found(ownBills(call.school, call.member), id, '订单不存在')
  return { bill, collection: collectionOf(call, bill.collection_id) }
}

export function managedBill(call: Call) {
  const bill = found(call.school.pay.bills, call.params.id, '订单不存在')
  return { bill, collection: managedCollection(call, bill.collection_id) }
}

export function familiesOf(school: School, bills: Bill[]): Member[] {
  const students = school.members.filter(({ uniquecode }) =>
    bills.some(({ memcode }) => memcode === uniquecode),
  )
  return [...students, ...guardiansOf(school, students)]
}

export const taskOf = ({ id }: Bill) => `bill ${id}`
export const collectingTask = ({ collection_id }: Collection) => `collection ${collection_id}`

/**
 * The message about a collection to its teacher. It stays pending until the collection ends: no tile opens that page.
 */
export const collectingLetter = (collection: Collection): Letter => ({
  title: '收款通知',
  content: `“${collection.collection_name}”已开始收款`,
  url: PAY_HOME,
  task: collectingTask(collection),
})

/** Identifies the message to head teachers who haven't created a collection yet. */
export const FIRST_FEE = 'first fee'

export const billLetter = (school: School, bill: Bill, { collection_name }: Collection): Letter => ({
  title: '缴费通知',
  content: `${nameOf(school, bill.memcode)}有一笔新的账单：${collection_name}`,
  url: PAY_HOME,
  task: taskOf(bill),
})

/** Tells a family that wanted to pay in cash about a changed bill, replacing the first message. */
export function tellOfChange(call: Call, bill: Bill, collection: Collection) {
  const letter = billLetter(call.school, bill, collection)
  settleTask(call, taskOf(bill), () => false)
  const content = `“${collection.collection_name}”的项目或单价有变更，请核对${nameOf(call.school, bill.memcode)}的线下支付`
  notify(call, familiesOf(call.school, [bill]), { ...letter, content })
}

/** Notifies people, except the caller, who would otherwise see a toast over the reply, such as "参与成功". */
export function inform(call: OpenCall, receivers: Member[], letter: Letter) {
  const own = receivers.find(({ uniquecode }) => uniquecode === call.member?.uniquecode)
  if (own) fileLetter(call.school, own.uniquecode, { send: own.uniquecode, ...letter })
  notify(
    call,
    receivers.filter((receiver) => receiver !== own),
    letter,
  )
}

/** Makes sure that members with an open collection have a pending message that opens the payments. */
function keepLed(school: School, member: Member) {
  const isLed = school.notices.some(
    ({ receive, task, url }) => receive === member.uniquecode && task && url === PAY_HOME,
  )
  const newest = school.pay.collections.find(
    (collection) => collection.status === STATUS.open && manages(school, member, collection),
  )
  if (isLed || !newest) return
  const { memcode: send, create_time: timestamp } = newest
  fileLetter(school, member.uniquecode, { ...collectingLetter(newest), send, timestamp })
}

/**
 * Makes the open pages of the collection's managers and of these families refresh. A family also gets a message
 * whenever a bill can be paid again: when it is created or resumed, or when the teacher's mark is removed.
 */
export function announceChange(
  call: OpenCall,
  type: 'Pay' | 'Collection',
  collection: Collection,
  bills = billsOf(call.school, collection),
) {
  const { school } = call
  const managers = school.members.filter((member) => manages(school, member, collection))
  if (!school.pay.collections.includes(collection) || collection.status !== STATUS.open)
    settleTask(call, collectingTask(collection), () => false)
  for (const manager of managers) keepLed(school, manager)
  const isPayable = (bill: Bill) => school.pay.bills.includes(bill) && !whyUnpayable(school, collection, bill)
  const isPending = (bill: Bill) => school.notices.some(({ task }) => task === taskOf(bill))
  for (const bill of bills) {
    if (!isPayable(bill)) settleTask(call, taskOf(bill), () => false)
    else if (!isPending(bill)) inform(call, familiesOf(school, [bill]), billLetter(school, bill, collection))
  }
  const notice = { type, _type: `Electronic.${type}`, collection_id: collection.collection_id }
  announce(call, [...managers, ...familiesOf(school, bills)], notice)
}
