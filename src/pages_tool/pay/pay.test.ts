/*
 * Tests the payment modules together, mostly through plain bills and collections built by two
 * small factories. The form tests follow typed yuan into the fen of a request, back from a stored
 * collection, and through the merging of two people's edits. The remaining tests compare labels
 * with the actions offered, and check receipts, item counts and the teacher's tabs and sales.
 * Several tests change their data between expectations, so the order of their steps matters.
 */
import { describe, expect, it } from 'vitest'
import { $uStore } from '@/store'
import {
  amountsText,
  billedClass,
  billedText,
  chosenBefore,
  classesTogether,
  classEntry,
  classInfo,
  emptyForm,
  faultOf,
  formOf,
  isRaised,
  toRequest,
  totalOf,
  type ClassEntry,
  type PayForm,
} from './add'
import { billLabel, listFields, menuOf } from './home'
import { getGoodsList, memberRows, rowsOfTab, salesTable } from './members'
import { toFen } from './money'
import { choiceOf, countsText, dueOf, mayDecline, mayPay, typedCount } from './paying'
import { restore } from './persons'
import { paymentLines } from './receipt'
import { toBill, toCollection, type Bill, type Collection } from './record'

/**
 * Serves both as a deadline long gone and as a time of change.
 */
const PAST = 1_600_000_000
/**
 * By default the bill is unpaid and its family takes part; given fields replace these.
 */
const bill = (fields: Partial<Bill> = {}): Bill => ({ id: 1, joinable: 1, order_status: 1001, ...fields })
const collection = (fields: Partial<Collection> = {}): Collection => ({
  collection_id: 1,
  status: 1,
  joinable: 1,
  ...fields,
})

it('turns yuan into exact fen', () => {
  // 1.005 × 100 is 100.49999…, which becomes 100.5 with four decimals and then rounds to 101. An
  // empty text counts as 0, but a text that isn't a number gives NaN.
  expect(['0.29', '19.99', '12.34', '1.005', '', '十'].map(toFen)).toEqual([29, 1999, 1234, 101, 0, NaN])
})

it.each([
  [
    'a parent asks for each child once',
    { uniquecode: 'par1', mem_id: 31 },
    { memcode: 'stu1,stu2', parcode: 'par1' },
  ],
  ["a student for the own bills, not a sister's", { uniquecode: 'stu1', mem_id: 40 }, { memcode: 'stu1' }],
])('%s', (_, userInfo, fields) => {
  // As in the store: a parent's child has an entry for each class, and there are siblings.
  const child = ['stu1', 'stu1', 'stu2'].map((code) => ({ fromid: code, uniquecode: code }))
  // Both cases get the same children, so only the user info can tell the parent from the student.
  $uStore('vuex_user', { userInfo, child })
  const filters = { role: '', navIndex: 0, serachType: 0, searchValue: '', classid: 0 }
  expect(listFields(filters)).toMatchObject(fields)
})

describe('the form', () => {
  const form = (fields: Partial<PayForm>) => ({ ...emptyForm(), collection_name: '春游', ...fields })
  // A selected class of three, with a person for each amount. Codes start at stu0 in every class.
  // Without amounts nobody is listed, and the class counts as a whole unless the type is 2.
  const billed = (id: number, ...amounts: string[]) => ({
    ...classEntry({ id, grade_id: 8, stunum: 3 }),
    checked: true,
    stuList: amounts.map((money, at) => ({ uniquecode: `stu${at}`, username: '', checked: true, money })),
  })

  it('sends the same fen after a refusal, and a grade once for each class', () => {
    const typed = form({ pay_amount: '0.29' })
    // The result is dropped on purpose: had this call written 29 fen into the form, the next one
    // would send 2900.
    toRequest(typed, [billed(1)])
    expect(toRequest(typed, [billed(1), billed(2)])).toMatchObject({ pay_amount: 29, gradeids: '8,8' })
  })

  it('tells a forgotten price from a price of 0', () => {
    const goods = [
      { key: '书本', value: '19.99' },
      { key: '校服', value: '' },
      { key: '校徽', value: '0' },
      { key: '', value: '' },
    ]
    const typed = form({ type: 3, goods })
    // The row without name and price is left out, while the one with only a name stays and gets
    // NaN. `toEqual` treats NaN as equal to itself.
    expect(toRequest(typed, [billed(1)]).goods).toEqual({ 书本: 1999, 校服: NaN, 校徽: 0 })
  })

  it('bills by person only those with an amount', () => {
    // The 0.00 in the middle drops stu1 from the request, the count and the total: 3000 + 4550 fen
    // are 75.50 yuan.
    const classes = [billed(1, '30.00', '0.00', '45.50')]
    expect(JSON.parse(toRequest(form({ type: 2 }), classes).mems)[0].memcodes).toEqual([
      'stu0|3000',
      'stu2|4550',
    ])
    expect([totalOf(classes), classInfo(classes[0], 2)]).toEqual(['75.50', '已选2人'])
  })

  it('says whom it bills and for how much, and refuses a chosen class that it would leave out', () => {
    const classes = [billed(1, '30.00', '0.00', '45.50'), { ...billed(2, '', '', ''), username: '七2班' }]
    // With one price for everybody the persons' own amounts are ignored: 6 × 30 and 6 × 2.
    expect(['30', '2'].map((pay_amount) => billedText(form({ pay_amount }), classes))).toEqual([
      '已选6人,共180.00元',
      '已选6人,共12.00元',
    ])
    // By person, the second class adds nobody, as none of its students has an amount. That is also
    // why the form is refused.
    expect(billedText(form({ type: 2 }), classes)).toBe('已选2人,共75.50元')
    expect([classInfo(classes[1], 2), faultOf(form({ type: 2 }), classes)]).toEqual([
      '未设置金额',
      '请设置七2班的金额!',
    ])
    // From here on the first student has paid 30.00 and keeps that amount, so the other five owe 2
    // each: 30 + 5 × 2 = 40.
    Object.assign(classes[0].stuList[0], { order_status: 1004 })
    expect(billedText(form({ pay_amount: '2' }), classes)).toBe('已选6人,共40.00元')
    // People who have declined don't owe anything.
    Object.assign(classes[0].stuList[2], { joinable: 2 })
    // With one price, five remain: 30 + 4 × 2 = 38. By person, only the one who paid 30.00 is
    // left, as the 45.50 belonged to the student who declined.
    expect([1, 2].map((type) => billedText(form({ type, pay_amount: '2' }), classes))).toEqual([
      '已选5人,共38.00元',
      '已选1人,共30.00元',
    ])
  })

  // `faultOf` reports the first fault it meets, so each case passes the checks before the one it
  // is meant for.
  it.each<[Partial<PayForm>, string]>([
    [{ type: '' }, '请选择类型!'],
    [{ collection_name: '' }, '请输入标题!'],
    [{ type: 3, goods: [{ key: '书本', value: '0.00' }, {}] }, '请设置项目!'],
    [
      { type: 3, goods: ['1', '2'].map((value) => ({ key: '书本', value })) },
      '有两个“书本”，请改名或删除一个!',
    ],
    [{ pay_amount: '0' }, '请设置金额!'],
  ])('refuses %o', (fields, fault) => expect(faultOf(form(fields), [billed(1)])).toBe(fault))

  it('posts an unchanged collection back as it came, and locks a class that has paid', () => {
    // The bills come as an object with numbered keys instead of an array, and `toCollection` has
    // to make a list of them.
    const mems = { 0: bill({ classid: 1, memcode: 'stu7', order_status: 1004 }) }
    const record = collection({ type: 3, goods: '{"书本":1250}', endtime: PAST, classids: '1' })
    const entry = billedClass(classEntry({ id: 1 }), toCollection(Object.assign(record, { mems })))
    expect(entry).toMatchObject({ checked: true, disable: true })
    // 1250 fen become 12.50 in the form and 1250 again. The deadline isn't a whole minute, so it
    // can only match if the stored value is sent rather than one read from the form's text.
    expect(toRequest(formOf(record), [entry], record)).toMatchObject({ goods: { 书本: 1250 }, endtime: PAST })
  })

  it('tells a corrected fee from the one that has arrived', () => {
    const classes = [billed(1, '30.00', '45.50')]
    const typed = form({ type: 2 })
    // The other fields equal the form's defaults, so only the fees can differ. The bills are in
    // reverse order, which must not matter, as the codes are sorted before they are compared.
    const raised = collection({
      ...{ type: 2, collection_name: '春游', classids: '1', goodmin: 1, joinable: 1, remarkable: 1 },
      mems: [
        bill({ classid: 1, memcode: 'stu1', pay_amount: 4550 }),
        bill({ classid: 1, memcode: 'stu0', pay_amount: 3000 }),
      ],
    })
    expect(isRaised(raised, toRequest(typed, classes), classes)).toBe(true)
    classes[0].stuList[0].money = '31'
    expect(isRaised(raised, toRequest(typed, classes), classes)).toBe(false)
  })

  it('puts an earlier choice back, but for those who have paid since', () => {
    const [earlier] = [billed(1, '30.00', '45.50')]
    const paid = { ...earlier.stuList[0], money: '20.00', order_status: 1004 }
    const declined = { ...earlier.stuList[1], money: '40.00', joinable: 2 }
    const now = { ...earlier, disable: true, stuList: [paid, declined] }
    // The paid student keeps the current 20.00. The other gets the earlier 45.50 instead of 40.00,
    // but the current `joinable`. The class is selected although it wasn't earlier, because
    // somebody has paid.
    expect(chosenBefore(now, { ...earlier, checked: false })).toMatchObject({
      checked: true,
      stuList: [{ money: '20.00' }, { money: '45.50', joinable: 2 }],
    })
  })

  it('lists former students who were billed, and selects nobody else', () => {
    const students = ['stu0', 'stu1', 'stu2'].map((uniquecode) => ({
      uniquecode,
      username: '',
      money: '',
      checked: true,
    }))
    // One earlier person is still in the class, and stu9 isn't. All students start as selected, so
    // the test shows that `restore` also clears a selection.
    const earlier = [students[0], { ...students[1], uniquecode: 'stu9' }]
    expect(restore(students, earlier).map(({ uniquecode, checked }) => [uniquecode, checked])).toEqual([
      ['stu0', true],
      ['stu1', false],
      ['stu2', false],
      ['stu9', true],
    ])
  })

  const none = { ...billed(1), checked: false }

  // The columns are the name, their version, this user's version and the amounts after merging. A
  // slash separates the result with own changes first from the one with theirs first; without a
  // slash both are the same.
  it.each<[string, ClassEntry, ClassEntry, string]>([
    ['different amounts', billed(1, '30.00', '46.00'), billed(1, '31.00', '45.50', '60.00'), '31.00 46.00'],
    [
      'one amount',
      billed(1, '32.00', '45.50', '60.00'),
      billed(1, '31.00', '45.50'),
      '31.00 45.50 / 32.00 45.50',
    ],
    ['a class that the other has removed', none, billed(1, '30.00', '45.50', '61.00'), '61.00 / '],
    ['a class removed here', billed(1, '30.00', '45.50', '61.00'), none, ' / 61.00'],
  ])('two change %s', (_, theirs, mine, expected) => {
    // Both versions started from these amounts. In the first case one side changed stu0 and the
    // other changed stu1 and removed stu2, so everything fits together. In the second both changed
    // stu0, so the order decides between 31.00 and 32.00.
    const opened = billed(1, '30.00', '45.50', '60.00')
    const [own, stored] = [true, false].map((isOwnFirst) =>
      classesTogether(2, [theirs], [opened], [mine], isOwnFirst),
    )
    const amounts = [own, stored].map(([{ checked, stuList }]) =>
      checked ? stuList.map(({ money }) => money).join(' ') : '',
    )
    // The set reduces two equal results to one, so a slash appears only if they differ.
    expect([...new Set(amounts)].join(' / ')).toBe(expected)
    // The text about differing amounts has to be empty exactly when the order made no difference.
    expect(amountsText(own, stored) === '').toBe(!expected.includes('/'))
  })

  it('keeps the class that another has added', () => {
    // This user's version equals the opened one, so it contains no change that could outweigh the
    // added class, even with own changes first.
    expect(classesTogether(2, [billed(1, '9.00')], [none], [none], true)).toMatchObject([
      { checked: true, stuList: [{ money: '9.00' }] },
    ])
  })
})

// Each case gives fields of the bill and of the collection, then the label and the actions
// offered. A declined bill can still offer the decline action until the deadline, and a refunded
// one even after it. The status given as text checks that `toBill` makes it comparable.
it.each<[Partial<Bill>, Partial<Collection>, string, string]>([
  [{}, {}, '去支付', 'pay decline'],
  [{ offlinepay: 1 }, {}, '线下支付', 'pay decline'],
  [{ joinable: 2 }, {}, '不参与', 'decline delete'],
  [{ joinable: 2 }, { endtime: PAST }, '不参与', 'delete'],
  [{}, { endtime: PAST }, '已截止', 'delete'],
  [{}, { status: 3 }, '已截止', 'delete'],
  [toBill(Object.assign(bill(), { order_status: '1006' })), { endtime: PAST }, '已支付', ''],
  [{ order_status: 2003 }, { endtime: PAST }, '已退款', 'decline'],
])('labels the bill %o of %o', (billFields, collectionFields, label, offers) => {
  const row = { id: 1, bill: bill(billFields), collection: collection(collectionFields) }
  const offered = [
    mayPay(row.collection, row.bill) && 'pay',
    mayDecline(row.collection, row.bill) && 'decline',
    menuOf(row, 0).length && 'delete',
  ]
  expect([billLabel(row.bill, row.collection).text, offered.filter(Boolean).join(' ')]).toEqual([
    label,
    offers,
  ])
})

it.each([
  ['0.00', ''],
  ['85.00', '￥85.00'],
])('a receipt over %s reads "%s"', (amount, text) => {
  const lines = paymentLines({ bill: bill(), amount, items: '', trade: {} })
  expect(Object.fromEntries(lines)).toMatchObject({ '支付金额：': text })
})

it('keeps unsent counts through a reload, at the new prices', () => {
  // The bill passed on reload has no goods, so the counts of 1 can come only from this unsent
  // choice.
  const unsent = choiceOf(
    collection({ goods: '{"笔":5,"尺":20,"胶":9}' }),
    bill({ goods: '{"笔":1,"尺":1}' }),
  )
  const edited = collection({ type: 3, goods: '{"笔":10,"尺":20,"胶":9}' })
  const choice = choiceOf(edited, bill(), unsent)
  // At the new prices 10 + 20 = 30. The item with a count of 0 is left out of the text.
  expect([dueOf(edited, bill(), choice), countsText(choice.goods)]).toEqual([30, '{"笔":1,"尺":1}'])
  expect(['3', '0', '', '-1', '1.5'].map((text) => typedCount(text, 7))).toEqual([3, 0, 7, 7, 7])
})

it('sorts bills into the teacher’s tabs, and adds up what was paid, also at former prices', () => {
  // 3 × 1250 + 8000 = 11750, so the amount matches the current prices and they can be shown for
  // each item.
  const paid = { order_status: 1004, pay_status: 1004, pay_amount: 11750, goods: '{"书本":3,"校服":1}' }
  const record = collection({
    goods: '{"书本":1250,"校服":8000}',
    mems: [
      bill({ id: 1, ...paid, refund_status: 2002 }),
      // He has left the class, so he isn't in any contact book.
      bill({ id: 2, goods: '{"书本":9}', update_time: PAST, stuname: '周子轩' }),
      bill({ id: 3, order_status: 1006, refund_status: 1004, update_time: PAST + 1 }),
      bill({ id: 4, ...paid, order_status: 2003, refund_status: 1004, joinable: 2 }),
    ],
  })
  const rows = memberRows(record)
  // Bill 1 stays among the paid ones despite its `refund_status`, which isn't that of a finished
  // refund. Bill 3 comes before bill 2 because it changed a second later. Bill 4 was refunded and
  // then declined, so it is listed only under declined.
  expect([0, 1, 2].map((tab) => rowsOfTab(rows, tab).map(({ id }) => id))).toEqual([[1], [3, 2], [4]])
  expect(rows[1].username).toBe('周子轩')
  expect(salesTable(...getGoodsList(record))).toMatchObject([
    { total: '37.50' },
    { total: '80.00' },
    { num: 4, total: '117.50' },
  ])
  // Now 3 × 1000 no longer gives 11750, so the item totals are unknown, while the overall total
  // still comes from the paid amount. An item without buyers has a known total of 0.00, and one no
  // longer offered follows those on offer.
  expect(salesTable(...getGoodsList({ ...record, goods: '{"书本":1000,"帽子":500}' }))).toMatchObject([
    { text: '书本', num: 3, total: '–', list: [{ num: 3, total: '' }] },
    { text: '帽子', num: 0, total: '0.00' },
    { text: '校服', num: 1, total: '–' },
    { num: 4, total: '117.50' },
  ])
})
