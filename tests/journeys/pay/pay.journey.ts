/*
 * Drives the app's payment pages as a teacher and a parent would, and checks that what one phone
 * does shows up on the other. Taps, typing and `sees` wait for what they look for, so their order
 * also keeps the two phones in step; a bare `count()` reads the page once and needs a waiting step
 * before it. `school.school` is the service's data, which some journeys change directly. An open
 * page shows such a change only after loading again, for example when `tellOfPayment` sends its
 * notice.
 */
import { expect } from 'vitest'
import { named, studentsOf } from '../../../service/core/index.ts'
import type { SchoolService } from '../../../service/core/service.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { answerDialog, card, chooseInMenu } from '../steps.ts'
import { agree, CHILD, HOME, openForm } from './steps.ts'

/** Sends the teacher's phone the notice that somebody has paid. */
const tellOfPayment = ({ school, live }: SchoolService, { collection_id }: { collection_id: number }) =>
  live.tell([named(school, 'teacher').uniquecode], 'server', { _type: 'Electronic.Pay', collection_id })

journey(
  'a fee is raised, paid at the cashier and refunded',
  async ({ phone: parent, anotherPhone, school }) => {
    const teacher = await anotherPhone()
    await comeBackAs(teacher, 'teacher', HOME)
    await openForm(teacher)
    await teacher.type('请输入标题', '秋游车费')
    await teacher.tap('七年级1班')
    await teacher.tap('提交')
    // Submitting without an amount is refused and leaves the form open, so only the amount has to
    // be added before the second try.
    await teacher.sees('请设置金额!')
    await teacher.type('请输入金额', '12.34')
    await teacher.tap('提交')
    await teacher.tap('秋游车费')
    // The teacher stays on this page while the parent pays. The later wait for "已交(1)" therefore
    // proves that the count changes without a tap.
    await teacher.sees('已交(0)')

    await comeBackAs(parent, 'parent', '/pages_mine/message')
    await parent.tap(`${CHILD}有一笔新的账单：秋游车费`)
    await parent.sees('待缴费')
    await parent.tap('秋游车费')
    await parent.tap('确认付款')
    await parent.sees('请输入备注！')
    await parent.type('添加备注说明', '车费&保险')
    await parent.tap('确认付款')
    // The cashier opens as a new page of the same browser context. Waiting has to begin together
    // with the tap that confirms, or the event could pass before anyone listens for it.
    const [cashier] = await Promise.all([parent.page.context().waitForEvent('page'), agree(parent)])
    await cashier.getByText('￥12.34').waitFor()
    await cashier.getByRole('button', { name: '付款' }).click()
    await cashier.getByText('支付成功').waitFor()
    await cashier.close()
    await parent.sees('支付成功')
    await parent.back()
    await parent.tap('缴费记录')
    await parent.tap('秋游车费')
    await parent.sees('支付单号：')
    // The remark went along with the payment.
    expect(await parent.page.getByText('已恢复上次未提交的内容').count()).toBe(0)
    await teacher.sees('已交(1)')

    await chooseInMenu(teacher, CHILD, '退款')
    await teacher.type('添加退款说明', '活动取消')
    // A plain string would also match as part of a longer text. The anchored pattern demands the
    // remark alone, with its "&" shown as it was typed.
    await teacher.sees(/^车费&保险$/)
    await teacher.tap('确定退款')
    await agree(teacher)
    await parent.sees('退款成功')
    await parent.sees('活动取消')
    await teacher.sees('退款：12.34')
    await teacher.tap('筛选')
    await teacher.tap('退款')
    // A notice about this fee reloads the page, but must not reset the filter.
    const fee = school.school.pay.collections.find(({ collection_name }) => collection_name === '秋游车费')!
    // The new name serves as a marker: once the teacher sees it, the reload has really happened.
    // The fee has to be looked up before this, as it is found by its old name.
    fee.collection_name = '春游车费'
    tellOfPayment(school, fee)
    await teacher.sees('春游车费')
    // `count()` doesn't wait, so before the new name is visible it would still count the buttons
    // of the old list.
    expect(await teacher.page.getByRole('button', { name: '更多' }).count()).toBe(1)
    await chooseInMenu(teacher, '-￥12.34', '详情')
    await teacher.sees('退款流水号：')
  },
)

journey(
  'on a slow line a fee refreshes unseen, and its statistics stay with it',
  async ({ phone, school }) => {
    const fee = school.school.pay.collections.find(({ type }) => type === 3)!
    const loading = phone.page.getByText('加载中', { exact: true })
    const holdView = () => holdRequests(phone.page, '/Electronic.Collection/view')
    // Resolves as soon as the page has asked for the fee again, not when the answer is there, so
    // it also works while requests are held. Listening starts before the notice is sent, as the
    // request could otherwise be missed.
    const refresh = async () => {
      const asked = phone.page.waitForRequest(/Collection\/view/)
      tellOfPayment(school, fee)
      await asked
    }
    await comeBackAs(phone, 'teacher', HOME)
    let release = await holdView()
    await phone.tap(fee.collection_name)
    await loading.waitFor()
    // This reload replaces the first one, and also has to hide the loading indicator.
    await refresh()
    release()
    await phone.sees('已收(元)')
    await loading.waitFor({ state: 'hidden' })

    // The earlier hold has been released, so each part of this journey sets up its own before the
    // step that loads.
    release = await holdView()
    await phone.page.getByRole('button', { name: '更多' }).filter({ visible: true }).last().click()
    await phone.tap('退款')
    await phone.sees('退款原因')
    await refresh()
    await phone.type('添加退款说明', '尺码不合')
    // The reload is still unanswered here. `count()` includes hidden elements too, so the
    // indicator may not even be in the document while the teacher is typing.
    expect(await loading.count()).toBe(0)
    await phone.back()
    release()

    release = await holdView()
    await phone.tap('筛选')
    await phone.tap('数据统计')
    await loading.waitFor()
    await phone.back()
    await phone.sees('缴费记录')
    // The statistics were left before their answer came. It is let through only now, and the wait
    // for it is set up first, so that the list is checked after the late answer has arrived.
    const answered = phone.page.waitForResponse(/Collection\/view/)
    release()
    await answered
    await phone.tap('缴费记录')
    await phone.sees('本学期班费')
  },
)

journey('items are paid offline, marked and unmarked', async ({ phone: parent, anotherPhone, school }) => {
  const { pay, classes } = school.school
  // Adds a payment from another class.
  const { collection_id, classids } = pay.collections.find(({ type }) => type === 3)!
  const paid = pay.bills.find((bill) => bill.collection_id === collection_id && bill.order_status === 1004)!
  const { id: classid } = classes.find(({ id }) => !classids.includes(id))!
  const [{ uniquecode: memcode, name }] = studentsOf(school.school, classid)
  // `classids` is the fee's own array, so this extends the fee itself. It happens before either
  // phone opens the app, so no notice is needed.
  classids.push(classid)
  // The copy keeps the other values of the paid bill, but needs its own id, student and class to
  // count as a separate payment.
  pay.bills.push({ ...paid, id: 900_000, memcode, classid })

  const teacher = await anotherPhone()
  await comeBackAs(teacher, 'teacher', HOME)
  await comeBackAs(parent, 'parent', HOME)
  await parent.tap('校服与书本征订')
  await parent.tap('增加书本')
  await parent.tap('增加校服')
  await parent.tap('确认付款')
  await parent.sees('最少选择3项!')

  // When the teacher changes the price, the parent's page reloads, but keeps the selected quantities.
  await chooseInMenu(teacher, '校服与书本征订', '修改')
  await teacher.type('输入单价', '10')
  await teacher.tap('修改')
  // One of each item is selected: the new price of 10 and 80 for the other item make 90.
  await parent.sees('￥90.00')
  await parent.tap('书本数量1')
  // Despite its placeholder, this field takes the quantity. Two books and one uniform make 3
  // items, which meets the minimum that 1 + 1 missed.
  await parent.type('请输入金额', '2')
  await parent.tap('确认')
  await parent.page.getByRole('switch').click()
  await parent.page.getByRole('button', { name: '线下支付' }).click()
  await parent.sees('已登记')
  // The other parent of the child sees who has registered the payment.
  await parent.sees('登记人：')
  await parent.back()
  await card(parent, '校服与书本征订').getByText('线下支付').waitFor()
  await parent.tap('校服与书本征订')

  await teacher.tap('校服与书本征订')
  // No control has exactly this name, so `find` falls back to one that contains it, and the number
  // after the bracket doesn't matter.
  await teacher.tap('未交(')
  await chooseInMenu(teacher, CHILD, '其他方式支付')
  await teacher.tap('确认标记')
  await agree(teacher)
  await parent.sees('书本,2,校服,1')
  await teacher.tap('已交(4)')
  await card(teacher, CHILD).getByText('代', { exact: true }).waitFor()
  await teacher.tap('筛选')
  await teacher.tap('数据统计')
  await teacher.sees('×2 ￥20.00')
  // This student belongs to the class added above, so the statistics have to cover that class too.
  await teacher.sees(name)
  await teacher.back()
  await chooseInMenu(teacher, CHILD, '撤销')
  await agree(teacher)
  await teacher.sees('已交(3)')
  await parent.sees('添加选择')
})

journey('a parent learns before paying online that the other one pays by hand', async ({ phone, school }) => {
  const { pay } = school.school
  const { collection_id } = pay.collections.find(({ type }) => type === 3)!
  const student = named(school.school, 'student').uniquecode
  await comeBackAs(phone, 'parent', HOME)
  await phone.tap('校服与书本征订')
  // Three items reach the minimum, so the payment isn't stopped for that reason before the
  // question appears.
  for (const name of ['书本', '书本', '校服']) await phone.tap(`增加${name}`)
  await phone.type('添加备注说明', '已交')
  // The other parent has registered a payment, and this phone hasn't heard of it.
  pay.bills.find((bill) => bill.collection_id === collection_id && bill.memcode === student)!.offlinecode =
    student
  await phone.tap('确认付款')
  await answerDialog(phone, '已登记线下支付，仍要在线付款吗？', '取消')
  await phone.sees('登记人：')
})

journey('a family declines and takes part again', async ({ phone: parent, anotherPhone }) => {
  const teacher = await anotherPhone()
  await comeBackAs(teacher, 'teacher', HOME)
  await teacher.tap('科技馆研学活动费')
  await teacher.tap('不参与(1)')
  await comeBackAs(parent, 'parent', HOME)
  // Each round holds the parent's answer, the reason and what the teacher then sees. One family
  // has declined from the start, so the count returns to 1 when this one takes part again. The
  // first round waits for the reason in the teacher's list, so the second can't pass on the old
  // count.
  for (const [answer, reason, seen] of [
    ['不参与', '那天回老家', '备注:那天回老家'],
    ['参与', '行程改了', '不参与(1)'],
  ]) {
    await parent.tap('科技馆研学活动费')
    await parent.sees('收款人')
    // `find` tries the exact name first, so "参与" doesn't hit "不参与".
    await parent.tap(answer)
    await parent.type('请输入原因', reason)
    await parent.tap('确认')
    await parent.sees(`${answer}成功`)
    await teacher.sees(seen)
  }
})

journey(
  'amounts by person outlive the gender filter and a search without a hit',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'teacher', HOME)
    await openForm(phone)
    await phone.tap('人均收款')
    await phone.tap('按人收款')
    await phone.type('请输入标题', '校车费')
    await phone.tap('选择部分学生')
    // No student is selected at first, so this tap selects the child.
    await phone.page.getByText(CHILD, { exact: true }).filter({ visible: true }).click()
    await phone.tap('按性别筛选')
    await phone.tap('女生')
    await phone.tap('全选')
    await phone.tap('设置金额')
    await phone.type('请输入金额', '45.5')
    await phone.tap('确认')
    await phone.tap('按性别筛选')
    await phone.tap('男生')
    await phone.sees('已选0人')
    // With the unit the amount isn't a valid number. Confirming must name the child, although the
    // filter has been changed since.
    await phone.type(`${CHILD}的金额`, '30元')
    await phone.tap('按性别筛选')
    await phone.tap('全部')
    await phone.tap('确定')
    await phone.sees(`${CHILD}的金额不正确`)
    await phone.type(`${CHILD}的金额`, '30')
    await phone.type('请输入姓名', '没有这个人')
    await phone.page.keyboard.press('Enter')
    await phone.sees('无数据')
    // The search leaves no rows, yet confirming must keep the amounts of all selected students,
    // not just of those listed.
    await phone.tap('确定')
    // The type was only cleared by mistake.
    await phone.sees('收款金额共计：')
    await phone.tap('清除')
    await phone.seesNo('收款金额共计：')
    // The amounts aren't entered again after this, so submitting succeeds only if they survive
    // both the clearing of the type and the reload.
    await phone.page.reload()
    await phone.tap('请选择')
    await phone.tap('按人收款')
    await phone.tap('提交')
    await phone.sees('发布成功')

    const { pay, members } = school.school
    // Relies on the service putting the newest fee first.
    const billed = pay.bills.filter(({ collection_id }) => collection_id === pay.collections[0].collection_id)
    const amounts = billed.map(({ memcode, pay_amount }) => {
      const student = members.find(({ uniquecode }) => uniquecode === memcode)
      // Girls share one label, so the set reduces their equal bills to a single entry: 45.5
      // becomes "女生 4550", in hundredths. Anybody else billed by mistake would appear by name and
      // break the comparison.
      return `${student?.gender === 2 ? '女生' : student?.name} ${pay_amount}`
    })
    expect(new Set(amounts)).toEqual(new Set([`${CHILD} 3000`, '女生 4550']))
  },
)

journey('an empty search shows the whole class again', async ({ phone }) => {
  // `type` replaces what the field holds, so an empty text clears it, and Enter then submits the
  // empty search.
  const searchFor = async (field: string, text: string) => {
    await phone.type(field, text)
    await phone.page.keyboard.press('Enter')
  }
  await comeBackAs(phone, 'teacher', HOME)
  await phone.tap('校服与书本征订')
  await phone.tap('搜索学生')
  await searchFor('请输入学生姓名', '没有这个人')
  await phone.sees('暂无数据')
  await searchFor('请输入学生姓名', '')
  await phone.seesNo('暂无数据')
  await phone.back()

  await openForm(phone)
  await phone.tap('选择部分学生')
  await searchFor('请输入姓名', CHILD)
  // Waits until another student has gone from the list. Without this, seeing her again below would
  // prove nothing.
  await phone.seesNo('沈雨桐')
  await searchFor('请输入姓名', '')
  await phone.sees('沈雨桐')
})
