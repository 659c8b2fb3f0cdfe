/*
 * Runs the payments over HTTP as the demo's teacher, parent and student, and checks amounts,
 * states, messages and rights. The usual path is to raise a fee as the teacher, take the student's
 * bill from it, open the cashier as the parent, post the payment there and read the result back
 * through the collection's view. Tests reach into the school's data directly where they need a
 * special starting point. Amounts are in hundredths, so 1234 appears as 12.34.
 */
import { expect, test } from 'vitest'
import { studentsOf } from '../core/index.ts'
import { useService } from '../core/testing.ts'
import type { Json } from '../core/testing.ts'

const demo = useService()

/**
 * A function, as is code, so that the value is read from the demo's data at the time of the call.
 */
const classid = () => demo.member('student').classes[0].class_id
const code = () => demo.member('student').uniquecode
const collection = (account: string, action: string, fields: object) =>
  demo.as(account).post(`/Electronic.Collection/${action}`, fields)
const bill = (account: string, action: string, fields: object) =>
  demo.as(account).post(`/Electronic.Pay/${action}`, fields)
/**
 * A valid fixed fee for the whole class, since mems names no memcodes. fields come last and
 * replace single entries, so a test states just what matters to it.
 */
const form = (fields: object = {}) => ({
  type: 1,
  collection_name: '春游',
  pay_amount: 1234,
  mems: [{ classid: classid() }],
  ...fields,
})
const view = async (collection_id: number, account = 'teacher') =>
  (await demo.as(account).get('/Electronic.Collection/view', { collection_id, classid: classid() })).data
/**
 * A student's view holds just their own bills, so the first row is theirs.
 */
const own = async (collection_id: number) => (await view(collection_id, 'student')).mems[0]
/**
 * Turns /cashier?order=… into /cashier/pay?order=… and posts to it, as the page's pay button does.
 */
const confirm = async (url: string) => (await fetch(url.replace('?', '/pay?'), { method: 'POST' })).text()
const cashierFor = async (id: number, fields = {}) =>
  (await bill('parent', 'pay', { id, remark: '已交', ...fields })).data.url

/**
 * Returns the collection's id and that of the student's bill, which the reply to add doesn't
 * contain.
 */
async function raise(fields?: object) {
  const { data: collection_id } = await collection('teacher', 'add', form(fields))
  return { collection_id, id: (await own(collection_id)).id }
}

async function tabOf(id: number) {
  const has = async (status: string) =>
    (await demo.as('parent').get('/Electronic.Pay/index', { status })).data.rows.some(
      (row: Json) => row.id === id,
    )
  // 0 is the tab of bills to pay, 1 the other one, and -1 means the bill is in neither.
  return [await has('1'), await has('2,3,4')].indexOf(true)
}

test('a bill is settled once, for the amount that the service works out, and refunded once', async () => {
  const [teacher, parent] = [await demo.connect('teacher'), await demo.connect('parent')]
  const { collection_id, id } = await raise()
  expect(await parent.hears('notice')).toMatchObject({ url: '/pages_tool/pay/index' })
  expect(await tabOf(id)).toBe(0)
  // Both orders are for the same bill. The first sends an amount of 1, which must not count: the
  // page still asks for 12.34.
  const [first, second] = [await cashierFor(id, { pay_amount: 1 }), await cashierFor(id)]
  expect(await (await fetch(first)).text()).toContain('￥12.34')
  expect(await confirm(first)).toContain('支付成功')
  expect(await confirm(second)).toContain('该账单已支付')
  expect(await teacher.hears('server', 2)).toMatchObject({ _type: 'Electronic.Pay', collection_id })
  expect(await view(collection_id)).toMatchObject({
    total: 1234,
    num: 1,
    alltotal: 1234 * studentsOf(demo.school, classid()).length,
  })
  expect(await tabOf(id)).toBe(1)
  expect((await collection('teacher', 'delete', { collection_ids: collection_id })).status).toBe(400)

  expect((await bill('teacher', 'refund', { id, refund_remark: '取消' })).status).toBe(200)
  expect(await parent.hears('notice', 2)).toMatchObject({ title: '退款通知' })
  // The bill is now refunded rather than paid, so a second refund has nothing to act on.
  expect((await bill('teacher', 'refund', { id, refund_remark: '取消' })).status).toBe(400)
  // It would take the family's proof along.
  expect((await collection('teacher', 'delete', { collection_ids: collection_id })).msg).toBe(
    '已有学生支付,不可删除!',
  )
  // The second order is still stored, but a refunded bill can't be paid online again.
  expect(await confirm(second)).toContain('该账单已退款')
  await bill('teacher', 'otherPay', { id })
  // A cash mark on a refunded bill adds to the total, and the earlier refund is still counted.
  expect(await view(collection_id)).toMatchObject({ total: 1234, refund: 1234 })
  await bill('teacher', 'otherDel', { id })
  // Undoing the mark brings back the refunded state from beforeMark, not an unpaid one.
  expect(await own(collection_id)).toMatchObject({ order_status: 2003, refund_status: 1004 })
})

const payLetters = async (account: string) =>
  (await demo.pending(account)).filter(({ url }) => url === '/pages_tool/pay/index')

test.each(['delete', 'update'])(
  'a message that opens an open fee goes with %s once it is paid',
  async (operation) => {
    const { id: billId } = await raise()
    const [{ id }] = await payLetters('parent')
    const remove = () => demo.as('parent').post(`/Message/${operation}`, { id, deleter: 'any' })
    const isHandled = async () =>
      (await demo.as('parent').get('/Message/index', { msgstatus: 1 })).data.receive.some(
        (row: Json) => row.id === id,
      )
    // The first call just takes the letter off the pending ones and files it as handled. The
    // second would remove it and is refused while the fee is open; after payment it goes through.
    expect((await remove()).status).toBe(200)
    expect((await payLetters('parent')).map((letter) => letter.id)).not.toContain(id)
    expect((await remove()).msg).toBe('校园支付要从这里打开，请保留')
    expect(await isHandled()).toBe(true)

    await confirm(await cashierFor(billId))
    expect((await remove()).status).toBe(200)
    expect(await isHandled()).toBe(false)
  },
)

test('the message about a fee stays pending for the family until it is paid', async () => {
  const { collection_id, id } = await raise()
  // The pattern fits the family's letter, which ends in the name, and the teacher's, which puts it
  // in quotation marks.
  const pending = async (account: string) =>
    (await payLetters(account)).filter(({ content }) => /：春游$|“春游”/.test(content))
  const [letter] = await pending('parent')
  await demo.as('parent').post('/Message/update', { id: letter.id, reader: 'any' })
  expect(await pending('parent')).toHaveLength(1)
  // The message returns whenever the bill can be paid again.
  for (const action of ['otherPay', 'otherDel']) {
    await bill('teacher', action, { id })
    expect(await pending('parent'), action).toHaveLength(action === 'otherDel' ? 1 : 0)
  }
  // 3 stops the collection and 1 resumes it. The letters vanish and return for the payer and the
  // teacher alike.
  for (const status of [3, 1]) {
    await collection('teacher', 'stoppay', { collection_id, status })
    expect([await pending('parent'), await pending('teacher')].map(({ length }) => length)).toEqual(
      status === 1 ? [1, 1] : [0, 0],
    )
  }
  await confirm(await cashierFor(id))
  expect([await pending('parent'), await pending('student')]).toEqual([[], []])
})

test('whoever takes part again has the message, but only the rest of the family is told', async () => {
  const { id } = await raise()
  // Connected after raise, so the notices heard below stem from rejoining and the refund.
  const [student, parent] = [await demo.connect('student'), await demo.connect('parent')]
  await bill('parent', 'nojoin', { id, remark: '有事' })
  await bill('parent', 'nojoin', { id, remark: '改期', joinable: 1 })
  expect(await student.hears('notice')).toMatchObject({ title: '缴费通知' })
  expect((await payLetters('parent'))[0].content).toContain('春游')
  await confirm(await cashierFor(id))
  await bill('teacher', 'refund', { id, refund_remark: '取消' })
  // The first notice that the parent hears is the refund, which shows that rejoining wasn't
  // announced to the one who did it.
  expect(await parent.hears('notice')).toMatchObject({ title: '退款通知' })
})

test('everybody who can raise a fee or has one to pay is led to the payments until that is settled', async () => {
  const { school } = demo
  const [classmate] = studentsOf(school, classid()).filter(({ uniquecode }) =>
    school.pay.bills.some(({ memcode, order_status }) => memcode === uniquecode && order_status === 1001),
  )
  const heads = school.classes.flatMap(({ headercodes }) => headercodes)
  for (const somebody of [classmate.uniquecode, 'student', 'parent', ...new Set(heads)])
    expect((await payLetters(somebody)).length, somebody).toBeGreaterThan(0)

  const { collection_id } = await raise()
  const isPending = async () => (await payLetters('teacher')).some(({ content }) => content.includes('春游'))
  expect(await isPending()).toBe(true)
  await collection('teacher', 'endpay', { collection_id })
  expect(await isPending()).toBe(false)

  const other = school.classes.find(
    ({ headercode }) => headercode && headercode !== demo.member('teacher').uniquecode,
  )!
  await collection(other.headercode, 'add', form({ mems: [{ classid: other.id }] }))
  // Raising a fee leaves this head with one payment letter, the one about the new collection.
  expect((await payLetters(other.headercode)).map(({ content }) => content)).toEqual(['“春游”已开始收款'])
})

test('whoever still has an open fee to look after, or a bill to pay, is led there when another is settled', async () => {
  const { school } = demo
  // Another teacher is also a head of this class, and hasn't created a collection.
  const colleague = demo.member('colleague')
  school.classes.find(({ id }) => id === classid())!.headers.push(colleague.mem_id)
  const contents = async (account: string): Promise<string[]> =>
    (await payLetters(account)).map(({ content }) => content)
  const collecting = async (account: string) =>
    (await contents(account)).filter((content) => content.endsWith('已开始收款'))
  const open = school.pay.collections.filter(({ status }) => status === 1)
  let due = await contents('student')
  expect(due.length).toBeGreaterThan(1)
  for (const [at, { collection_id, collection_name }] of open.entries()) {
    await collection('teacher', 'stoppay', { collection_id, status: 3 })
    // A head is led to one open collection at a time. Stopping the first of three must bring the
    // letter of the second, and after the last one the slice is empty, so no letter is expected.
    const next = open.slice(at + 1, at + 2).map((one) => `“${one.collection_name}”已开始收款`)
    expect([await collecting('teacher'), await collecting('colleague')]).toEqual([next, next])
    due = due.filter((content) => !content.includes(collection_name))
    expect(await contents('student')).toEqual(due)
  }
})

test('sums are those of the bills after a new price, a refund and a cash mark', async () => {
  const { collection_id, id } = await raise()
  // Sorts the student's own bill to the front and skips it, which leaves two classmates' bills.
  const [, marked, unpaid] = (await view(collection_id)).mems.sort((a: Json) => (a.id === id ? -1 : 0))
  await confirm(await cashierFor(id))
  await bill('teacher', 'otherPay', { id: marked.id })
  const mems = [{ classid: classid(), memcodes: [code(), marked.memcode, unpaid.memcode] }]
  await collection('teacher', 'update', form({ collection_id, pay_amount: 2000, mems }))
  // The two settled bills keep 1234 each, which makes 2468, and the third now costs 2000, so 4468
  // in all.
  expect(await view(collection_id)).toMatchObject({ total: 2468, refund: 0, alltotal: 4468 })
  await bill('teacher', 'refund', { id, refund_remark: '取消' })
  expect(await view(collection_id)).toMatchObject({ total: 1234, refund: 1234, alltotal: 4468 })
  const { rows } = (await demo.as('teacher').get('/Electronic.Collection/index', { status: 1 })).data
  // The refunded bill counts as not paid, along with the open one, hence nonum 2.
  expect(rows[0]).toMatchObject({ collection_id, total: 1234, num: 1, nonum: 2 })
})

test('a form that bills nobody or has a bad price is refused', async () => {
  // Each entry overrides part of a form that is otherwise valid, so the refusal comes from that
  // entry.
  const faults = [
    { type: 2 },
    { mems: [] },
    { pay_amount: 12.5 },
    { type: 2, mems: [{ classid: classid(), memcodes: [`${code()}|-5`] }] },
    { type: 3, goods: { '': 100 } },
    { type: 3, goods: { 书本: 100, 校服: null } },
  ]
  for (const fault of faults)
    expect((await collection('teacher', 'add', form(fault))).status, JSON.stringify(fault)).toBe(400)
})

test('an edit leaves settled bills alone and voids cashier pages with the old price', async () => {
  const { collection_id, id } = await raise()
  const [, marked, dropped] = (await view(collection_id)).mems.sort((a: Json) => (a.id === id ? -1 : 0))
  await bill('teacher', 'otherPay', { id: marked.id })
  const stale = await cashierFor(id)
  const mems = [{ classid: classid(), memcodes: [code()] }]
  // The form also sends a status and a total, which must not reach the collection.
  await collection(
    'teacher',
    'update',
    form({ collection_id, pay_amount: 2000, mems, status: 4, total: '9.99' }),
  )
  const after = await view(collection_id)
  // The marked bill stays at 1234 although the form leaves that student out; with the other at
  // 2000, this gives 3234.
  expect(after).toMatchObject({ status: 1, total: 1234, alltotal: 3234 })
  expect(after.mems.map((row: Json) => row.id)).not.toContain(dropped.id)
  expect(await confirm(stale)).toContain('金额已变更')
  await bill('teacher', 'otherDel', { id: marked.id })
  // Without the mark the bill takes the current price, so 2000 twice.
  expect((await view(collection_id)).alltotal).toBe(4000)
})

test('items are priced by the service, and an offline payment waits for the mark', async () => {
  const { collection_id, id } = await raise({ type: 3, goods: { 书本: 10, 校服: 20 }, goodmin: 2 })
  expect((await bill('teacher', 'otherPay', { id })).msg).toBe('请等待家长选择项目！')
  // One piece is below goodmin. A count of -1 is refused even though 3 and -1 add up to 2, and
  // toString is no item of the collection.
  for (const goods of [{ 书本: 1 }, { 书本: 3, 校服: -1 }, { toString: 2 }])
    expect((await bill('parent', 'pay', { id, goods, offlinepay: 1 })).status).toBe(400)
  // goods may also come as JSON text. 10 and 20 give 30, whatever pay_amount says.
  await bill('parent', 'pay', { id, goods: '{"书本":1,"校服":1}', pay_amount: 1, offlinepay: 1 })
  // The other parent sees this and who did it, but can still pay online.
  const pledged = { order_status: 1001, pay_amount: 30, offlinepay: 1, pay_name: demo.member('parent').name }
  expect(await own(collection_id)).toMatchObject(pledged)
  await bill('teacher', 'otherPay', { id })
  await bill('teacher', 'otherDel', { id })
  expect(await own(collection_id)).toMatchObject(pledged)
  const letters = async () =>
    (await payLetters('parent')).map(({ content }) => content).filter((content) => content.includes('春游'))
  const edit = (goods: object) => collection('teacher', 'update', form({ collection_id, type: 3, goods }))
  // The chosen items keep their prices, so the choice stands and no message about a change is
  // sent.
  await edit({ 书本: 10, 校服: 20, 文具: 10 })
  expect(await letters()).toEqual([expect.stringContaining('新的账单')])
  // The family has to choose again, and is told why.
  await edit({ 文具: 10 })
  expect(await own(collection_id)).toMatchObject({ pay_amount: 0, offlinepay: 0, pay_name: '' })
  expect(await letters()).toEqual([expect.stringContaining('项目或单价有变更')])
})

test('a free amount is above 0', async () => {
  const { collection_id, id } = await raise({ type: 4 })
  for (const pay_amount of [0, -1, null])
    expect((await bill('parent', 'pay', { id, pay_amount, remark: '捐' })).status).toBe(400)
  await confirm(await cashierFor(id, { pay_amount: 29 }))
  expect((await view(collection_id)).total).toBe(29)
  // What is given in cash afterwards isn't the refunded amount.
  await bill('teacher', 'refund', { id, refund_remark: '取消' })
  await bill('teacher', 'otherPay', { id, remark: '现金50元' })
  // The cash mark counts as 0 because its amount isn't known, while the refunded 29 stays in
  // refund.
  expect(await view(collection_id)).toMatchObject({ total: 0, refund: 29 })
})

test('a stopped collection takes no money, and a deleted bill is back when it resumes', async () => {
  const { collection_id, id } = await raise()
  const url = await cashierFor(id)
  expect((await bill('parent', 'delete', { ids: id })).status).toBe(400)
  await collection('teacher', 'stoppay', { collection_id, status: 3 })
  // The order was opened while the collection ran; the collection's state is checked again on
  // payment.
  expect(await confirm(url)).toContain('收款已停止')
  await bill('parent', 'delete', { ids: id })
  expect(await tabOf(id)).toBe(-1)
  await collection('teacher', 'stoppay', { collection_id, status: 1 })
  // The bill is still flagged as hidden, but the list shows it because it can be paid.
  expect(await tabOf(id)).toBe(0)
})

test('after a change of class a bill stays payable, and brings the names of payee and class', async () => {
  const raised = await raise()
  const fields = { collection_id: raised.collection_id, classid: classid() }
  // The bill keeps the class it was raised for, so the class name and the right to pay don't
  // depend on the student's present classes.
  demo.member('student').classes = []
  const { data } = await demo.as('parent').get('/Electronic.Collection/view', fields)
  expect([data.memname, data.mems[0].classnames]).toEqual([demo.member('teacher').name, '七年级1班'])
  expect(await cashierFor(raised.id)).toBeTruthy()
})

test('whoever has left the class owes the fee until the teacher takes them off it', async () => {
  const { collection_id } = await raise()
  const { memcode } = (await view(collection_id)).mems.find((row: Json) => row.memcode !== code())
  demo.school.members.find(({ uniquecode }) => uniquecode === memcode)!.classes = []
  // Without memcodes the form stands for the whole class, and the former classmate's bill stays.
  // Naming them keeps it too; naming just the other student drops it.
  for (const memcodes of [undefined, [code(), memcode], [code()]]) {
    await collection('teacher', 'update', form({ collection_id, mems: [{ classid: classid(), memcodes }] }))
    const codes = (await view(collection_id)).mems.map((row: Json) => row.memcode)
    expect(codes.includes(memcode)).toBe(memcodes?.includes(memcode) ?? true)
  }
})

test('rights come from the token', async () => {
  const { collection_id, id } = await raise()
  const { mems } = await view(collection_id, 'parent')
  expect(mems.map((row: Json) => row.memcode)).toEqual([code()])
  const foreign = (await view(collection_id)).mems.find((row: Json) => row.id !== id)
  const memcode = demo.member('teacher').uniquecode
  // A memcode in the body claims somebody else's identity and must have no effect. The colleague
  // has no rights to this class or its collection either.
  const replies = [
    await bill('parent', 'pay', { id: foreign.id, memcode: foreign.memcode, remark: '代交' }),
    await bill('parent', 'otherPay', { id, memcode }),
    await collection('colleague', 'add', form({ memcode })),
    await collection('colleague', 'stoppay', { collection_id, status: 3 }),
    await demo.as('colleague').get('/Electronic.Collection/view', { collection_id }),
  ]
  expect(replies.map(({ status }) => status)).toEqual([400, 400, 400, 400, 400])
})
