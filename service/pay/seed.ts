/*
 * Turns a fixed list of drafts into collections, a bill per student and letters about them.
 * seedPayments builds a collection from a draft, then walks one ordered list of students, whose
 * position picks the bill's state and may shape its amount and payment time. Letters come last, as
 * they depend on the finished bills. Dates are relative to the school's clock, and the finished
 * tables are returned to the caller.
 */
import {
  DAY,
  fileLetter,
  guardiansOf,
  HOUR,
  MINUTE,
  named,
  nextId,
  SAMPLES,
  studentsOf,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { billLetter, collectingLetter, familiesOf, FIRST_FEE } from './access.ts'
import { costOf, JOIN, newBill, ORDER, PAY_HOME, REFUND, STATUS, TYPE, whyUnpayable } from './tables.ts'
import type { Bill, Collection, PayTables } from './tables.ts'

/**
 * seedBill reaches some of these through others: a `refunded` bill first gets the fields of an
 * online payment and of a refund request, while `declined` and `marked` branch off earlier.
 */
type Fate = 'unpaid' | 'paid' | 'marked' | 'refunding' | 'refunded' | 'declined'

interface Draft extends Partial<Collection> {
  collection_name: string
  daysAgo: number
  /** The deadline in days from now. */
  daysLeft?: number
  /** The states of the first bills, beginning with the demo student's. */
  fates: Fate[]
  /** The state of all other bills. */
  rest?: Fate
}

/**
 * Keep these from newest to oldest: `collections` must be newest first, and seedLetters takes the
 * first as the newest. For items or free amounts, the first fate has to stay `unpaid`, as position
 * 0 would pay 0 fen or choose two items where `goodmin` asks for three.
 */
const DRAFTS: Draft[] = [
  {
    collection_name: '科技馆研学活动费',
    content: '含往返大巴、门票和午餐，自愿参加。',
    attach: `${SAMPLES.picture},活动介绍.jpg`,
    pay_amount: 8500,
    daysAgo: 1,
    daysLeft: 6,
    fates: ['unpaid', 'paid', 'marked', 'refunding', 'refunded', 'declined', 'paid', 'paid'],
  },
  {
    collection_name: '校服与书本征订',
    content: '请按需要选择，合计至少三件。',
    type: TYPE.items,
    goods: { 书本: 1250, 校服: 8000, 运动帽: 1800 },
    goodmin: 3,
    daysAgo: 2,
    fates: ['unpaid', 'paid', 'paid', 'marked'],
  },
  {
    collection_name: '山区图书角爱心捐款',
    content: '金额不限，量力而行。',
    type: TYPE.free,
    remarkable: 0,
    daysAgo: 3,
    fates: ['unpaid', 'paid', 'paid'],
  },
  {
    collection_name: '上月午餐费',
    content: '按实际用餐天数结算，每餐15元。',
    type: TYPE.perPerson,
    joinable: 0,
    daysAgo: 5,
    fates: ['paid', 'unpaid', 'unpaid'],
    rest: 'paid',
  },
  {
    collection_name: '班级合影冲印',
    content: '每人一张，含相框。',
    pay_amount: 1500,
    daysAgo: 12,
    daysLeft: -2,
    fates: ['unpaid', 'paid', 'paid'],
  },
  {
    collection_name: '周末观影活动',
    content: '影院检修，活动暂缓。',
    pay_amount: 3000,
    status: STATUS.stopped,
    daysAgo: 20,
    fates: ['refunded', 'refunded'],
  },
  {
    collection_name: '本学期班费',
    content: '用于班级布置和奖品。',
    pay_amount: 5000,
    status: STATUS.completed,
    daysAgo: 40,
    fates: ['marked'],
    rest: 'paid',
  },
]

/**
 * `terms` is spread last, so whatever a draft sets replaces the default. The class is the demo
 * student's first one, the same that seedPayments takes its students from.
 */
function collectionFrom(
  school: School,
  terms: Partial<Collection> & Pick<Draft, 'collection_name'>,
): Collection {
  const teacher = named(school, 'teacher')
  return {
    collection_id: nextId(school),
    school_id: teacher.school_id,
    memcode: teacher.uniquecode,
    type: TYPE.perHead,
    content: '',
    attach: '',
    goods: {},
    goodmin: 1,
    pay_amount: 0,
    classids: [named(school, 'student').classes[0].class_id],
    endtime: 0,
    joinable: 1,
    remarkable: 1,
    status: STATUS.open,
    create_time: 0,
    ...terms,
  }
}

/** The payer's choices, if the collection has any. */
function choiceIn({ type, goods: prices }: Collection, at: number): Partial<Bill> {
  if (type === TYPE.free) return { pay_amount: at * 2000 }
  if (type !== TYPE.items) return {}
  // Both names must have a price in the draft, or costOf yields NaN. Position 1 takes two books
  // and a uniform: 2 × 1250 + 8000 = 10500 fen.
  const goods = { 书本: 1 + at, 校服: 1 }
  return { goods, pay_amount: costOf(goods, prices) }
}

function seedBill(school: School, collection: Collection, student: Member, at: number, fate: Fate): Bill {
  // Between 17 and 20 days at 1500 fen: 30000 at position 0, 25500 at position 3, then 30000 again
  // at position 4.
  const pay_amount = collection.type === TYPE.perPerson ? (20 - (at % 4)) * 1500 : collection.pay_amount
  const debt = { memcode: student.uniquecode, classid: collection.classids[0], pay_amount }
  const issued = newBill(school, collection, debt, collection.create_time)
  const time = collection.create_time + (at + 1) * 17 * MINUTE
  if (fate === 'unpaid') return issued
  if (fate === 'declined')
    return { ...issued, joinable: JOIN.declined, remark: '当天要参加游泳比赛', update_time: time }

  // Choices are added after the early returns, so an unpaid bill keeps empty goods. This version
  // is still unpaid, which is why `beforeMark` can hold it.
  const bill = { ...issued, ...choiceIn(collection, at) }
  const paid = { ...bill, order_status: ORDER.paid, pay_time: time, update_time: time }
  if (fate === 'marked') {
    const img = `${SAMPLES.picture},现场照片.jpg`
    return {
      ...paid,
      beforeMark: bill,
      paycode: collection.memcode,
      pay_method: '其他方式',
      remark: '现金已收',
      img,
    }
  }
  // Without a guardian, the student counts as the payer.
  const [payer = student] = guardiansOf(school, [student])
  const online = {
    ...paid,
    paycode: payer.uniquecode,
    pay_method: '在线支付',
    remark: collection.remarkable ? '已交，谢谢老师' : '',
  }
  if (fate === 'paid') return online
  const asked = {
    ...online,
    refund_time: time + HOUR,
    update_time: time + HOUR,
    refund_remark: '未能参加，全额退回',
  }
  // The order stays paid during the refund, so isPaid still holds and `refunded` remains 0.
  if (fate === 'refunding') return { ...asked, refund_status: REFUND.underWay }
  return { ...asked, order_status: ORDER.refunded, refund_status: REFUND.done, refunded: bill.pay_amount }
}

/** Creates messages for everybody who can create a collection or has to pay one, to open the payments. */
function seedLetters(school: School, { collections, bills }: PayTables) {
  // Bills that are settled, declined or in a closed collection are skipped, so the class photo,
  // two days overdue, sends nothing.
  for (const bill of bills) {
    const collection = collections.find(({ collection_id }) => collection_id === bill.collection_id)
    if (!collection || whyUnpayable(school, collection, bill)) continue
    const { memcode: send, create_time: timestamp } = collection
    for (const { uniquecode } of familiesOf(school, [bill]))
      fileLetter(school, uniquecode, { ...billLetter(school, bill, collection), send, timestamp })
  }
  const [newest] = collections
  // The set gives the head of several classes a single letter.
  const heads = new Set(school.classes.flatMap(({ headercodes }) => headercodes))
  for (const code of heads) {
    const letter =
      code === newest.memcode
        ? { ...collectingLetter(newest), timestamp: newest.create_time }
        : {
            title: '收款通知',
            content: '班费、活动费等可以在“校园支付”向班级收取',
            url: PAY_HOME,
            task: FIRST_FEE,
          }
    fileLetter(school, code, { ...letter, send: code })
  }
}

export function seedPayments(school: School): PayTables {
  const now = school.clock.now()
  const student = named(school, 'student')
  // The demo student must come first to get `fates[0]`; the set drops their second entry from the
  // class list.
  const students = [...new Set([student, ...studentsOf(school, student.classes[0].class_id)])]
  const tables: PayTables = { collections: [], bills: [], orders: new Map() }
  for (const { daysAgo, daysLeft, fates, rest = 'unpaid', ...terms } of DRAFTS) {
    // A `daysLeft` of -2 puts the deadline two days in the past.
    const times = { create_time: now - daysAgo * DAY, endtime: daysLeft ? now + daysLeft * DAY : 0 }
    const collection = collectionFrom(school, { ...terms, ...times })
    tables.collections.push(collection)
    tables.bills.push(...students.map((one, at) => seedBill(school, collection, one, at, fates[at] ?? rest)))
  }
  seedLetters(school, tables)
  return tables
}
