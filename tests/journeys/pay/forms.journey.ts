/*
 * Tries the payment forms at the points where input or money could go astray: reloads, lost
 * answers and bills that change while a form is open. The fee form is described once for the
 * shared form and editor journeys, and the other journeys drive their pages step by step. Those
 * about a single bill take it from `school.school.pay`, build the page address from it and later
 * read or change the same object to see what the service holds. Amounts there are whole hundredths
 * of a yuan.
 */
import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply, requestFails } from '../network.ts'
import { PATIENCE } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import { agree, CHILD, HOME, openForm } from './steps.ts'

formJourneys([
  {
    name: 'a fee',
    account: 'teacher',
    other: 'leader',
    address: '/pages_tool/pay/add',
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await phone.type('请输入金额', '12.50')
      await phone.tap('七年级1班')
    },
    files: {
      path: '/Electronic.Collection/add',
      records: (school) => school.pay.collections,
      dealt: { status: 3 },
    },
  },
])

editorJourneys([{ name: 'a fee', account: 'teacher', address: '/pages_tool/pay/add?id=3', button: '修改' }])

journey('a refund whose answer got lost is neither refused nor made again', async ({ phone, school }) => {
  const { pay } = school.school
  const teacher = named(school.school, 'teacher').uniquecode
  const collections = pay.collections.filter(({ memcode }) => memcode === teacher)
  // The bill must be paid, have a payer code beginning with `par` and belong to one of the
  // teacher's own collections. It is the service's own record, so `refund_remark` below shows what
  // was really stored.
  const bill = pay.bills.find(
    ({ collection_id, paycode, order_status }) =>
      order_status === 1004 &&
      paycode.startsWith('par') &&
      collections.some((collection) => collection.collection_id === collection_id),
  )!
  const { id, collection_id, classid } = bill
  await comeBackAs(
    phone,
    'teacher',
    `/pages_tool/pay/refund?id=${id}&collection_id=${collection_id}&classid=${classid}`,
  )
  await phone.type('添加退款说明', TYPED)
  await loseReply(phone, '/Electronic.Pay/refund')
  const lost = requestFails(phone, 'Pay/refund')
  await phone.tap('确定退款')
  await agree(phone)
  await lost
  // The refund went through although its answer was lost. After the reload the page must find this
  // out for itself, and the remark 重复缴费 must not replace the first one.
  expect(bill.refund_remark).toBe(TYPED)
  await phone.page.reload()
  await phone.type('添加退款说明', '重复缴费')
  await phone.tap('确定退款')
  await agree(phone)
  await phone.sees('现在的修改没有提交')
  await phone.seesNo('确定退款')
  expect(bill.refund_remark).toBe(TYPED)
})

journey(
  'cash is only marked for the amount shown, and not if the bill is paid meanwhile',
  async ({ phone, school }) => {
    const { pay } = school.school
    const { collection_id } = pay.collections.find(({ type }) => type === 3)!
    const bill = pay.bills.find((one) => one.collection_id === collection_id && one.order_status === 1001)!
    const address = `id=${bill.id}&collection_id=${collection_id}&classid=${bill.classid}`
    // Runs three times on the same open form, so the page has to stay usable after each failed
    // attempt.
    const mark = async () => {
      await phone.tap('确认标记')
      await agree(phone)
    }
    await comeBackAs(phone, 'teacher', `/pages_tool/pay/other?${address}`)
    await phone.type('请输入具体支付方式及说明', TYPED)
    // Without the bill itself nothing is booked, whatever the service answers.
    school.answer('GET /Electronic.Collection/view', { body: { status: 400, msg: '没有数据' }, times: 1 })
    await mark()
    await phone.sees('没有数据')
    expect(bill.order_status).toBe(1001)
    // The family has changed its order since the form was opened.
    Object.assign(bill, { goods: { 校服: 3 }, pay_amount: 24_000 })
    phone.expectTrouble(/Pay\/otherPay/)
    await phone.page.route(/Pay\/otherPay/, (route) => route.abort(), { times: 1 })
    await mark()
    // 24_000 stands for ￥240.00, which is not the amount the form was opened with, so the page has
    // to ask first. The request sent after 仍要提交 is aborted, which leaves the bill unpaid for the
    // last attempt.
    await answerDialog(phone, '￥240.00', '仍要提交')
    await phone.sees(/网络/)
    // The family pays between two attempts. Marking cash now has to end in a message and not in a
    // second payment.
    Object.assign(bill, { order_status: 1004, paycode: named(school.school, 'parent').uniquecode })
    await mark()
    await phone.sees('该账单已支付')
  },
)

journey('amounts that were typed and not confirmed belong to their own collection', async ({ phone }) => {
  const amount = () => phone.page.getByLabel(`${CHILD}的金额`).filter({ visible: true })
  const openAmounts = async () => {
    await phone.tap('选择部分学生')
    await amount().waitFor()
  }
  await comeBackAs(phone, 'teacher', '/pages_tool/pay/add')
  await phone.tap('人均收款')
  await phone.tap('按人收款')
  await phone.type('请输入标题', TYPED)
  await openAmounts()
  await amount().fill('30')
  await phone.page.reload()
  // Comparing only the beginning accepts 30 as well as 30.00, and waiting gives the page time to
  // restore the amount after the reload.
  await vi.waitUntil(async () => (await amount().inputValue()).startsWith('30'), PATIENCE)
  await phone.back()
  await openAmounts()
  await phone.sees('已恢复上次未提交的内容')
  await phone.open('/pages_tool/pay/add')
  await openAmounts()
  // The reload also closes the form below, which still has to get the amounts when it opens again.
  await phone.page.reload()
  await vi.waitUntil(async () => (await amount().inputValue()).startsWith('30'), PATIENCE)
  await phone.tap('确定')
  await phone.tap('提交')
  await phone.sees('发布成功')

  // The amounts were used up by the collection just published, so the same steps on a new one must
  // lead to an empty field.
  await phone.open('/pages_tool/pay/add')
  await phone.tap('人均收款')
  await phone.tap('按人收款')
  await openAmounts()
  expect(await amount().inputValue()).toBe('')
})

journey('the chosen classes outlast a reload on a slow line', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_tool/pay/add')
  await phone.type('请输入标题', TYPED)
  await phone.type('请输入金额', '12.50')
  await phone.tap('七年级1班')
  // Twelve students at 12.50 each make 150.00. The same sum after the reload shows that both the
  // class and the amount came back.
  await phone.sees('已选12人,共150.00元')
  // The typed title must have reached `localStorage` before the reload, or there would be nothing
  // to restore. Turning the whole storage into one string avoids depending on a key.
  await phone.page.waitForFunction((text) => JSON.stringify(localStorage).includes(text), TYPED)
  const release = await holdRequests(phone.page, '/Chat/getMsgList')
  await phone.page.reload()
  await phone.sees('加载中...')
  release()
  await phone.sees('已选12人,共150.00元')
})

journey('who heads no class reads so before filling in a fee', async ({ phone }) => {
  await comeBackAs(phone, 'admin', HOME)
  await openForm(phone)
  await phone.sees('无担任班主任班级')
  // `count` does not wait, so the message above has to be awaited first. Otherwise a page that is
  // still loading would pass as one without a form.
  expect(await phone.page.getByPlaceholder('请输入标题').filter({ visible: true }).count()).toBe(0)
})

journey('what a parent chose and wrote for a bill is there again', async ({ phone }) => {
  await comeBackAs(phone, 'parent', HOME)
  await phone.tap('校服与书本征订')
  await phone.tap('增加书本')
  await phone.type('添加备注说明', TYPED)
  await phone.page.waitForFunction((text) => JSON.stringify(localStorage).includes(text), TYPED)
  await phone.page.reload()
  await phone.sees('书本')
  expect(await phone.page.getByPlaceholder('添加备注说明').inputValue()).toBe(TYPED)
  await phone.page.getByRole('button', { name: '书本数量1' }).waitFor()
})
