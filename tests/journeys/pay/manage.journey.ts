/*
 * Follows collections after they have been published: stopping, completing, editing and deleting
 * them, marking cash and calling a guardian. The journeys work through the menus of the cards,
 * where most choices need a confirmation, and then wait for the card or count to change. Some
 * prepare or check `school.school` directly, where amounts are whole hundredths of a yuan.
 */
import { expect } from 'vitest'
import { MINUTE, named, studentsOf } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { card, chooseInMenu, filesAreUploaded } from '../steps.ts'
import { agree, CHILD, HOME, openForm } from './steps.ts'

journey('a collection is stopped, resumed and completed, and a dead bill deleted', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', HOME)
  await chooseInMenu(phone, '校服与书本征订', '删除')
  // A collection that somebody has already paid for cannot be deleted, so it is stopped instead.
  // It then moves to 缴费记录, from where it can be resumed.
  await phone.sees('已有学生支付,不可删除!')
  await chooseInMenu(phone, '校服与书本征订', '终止')
  await agree(phone)
  await phone.sees('终止成功')
  await phone.seesNo('校服与书本征订')
  await chooseInMenu(phone, '科技馆研学活动费', '完成')
  await agree(phone)
  await phone.seesNo('科技馆研学活动费')
  await phone.tap('缴费记录')
  await card(phone, '科技馆研学活动费').getByText('(已完成)').waitFor()
  await chooseInMenu(phone, '校服与书本征订', '恢复')
  await agree(phone)
  await phone.sees('恢复成功')
  await phone.seesNo('校服与书本征订')

  await comeBackAs(phone, 'parent', HOME)
  await chooseInMenu(phone, '班级合影冲印', '删除')
  await agree(phone)
  await phone.seesNo('班级合影冲印')
})

journey('two classes are billed with a deadline, and followed one at a time', async ({ phone, school }) => {
  const { classes, pay } = school.school
  const teacher = named(school.school, 'teacher')
  const [first, second] = teacher.classes.map(({ class_id }) => classes.find(({ id }) => id === class_id)!)
  // Makes the teacher head of the second class as well. This has to happen before signing in, so
  // that the form can offer both classes.
  Object.assign(second, { header: teacher.mem_id, headers: [teacher.mem_id] })
  const [one, two] = [first, second].map(({ id }) => studentsOf(school.school, id))

  await comeBackAs(phone, 'teacher', HOME)
  await openForm(phone)
  await phone.type('请输入标题', '作业本费')
  // In floating point 0.29 * 100 gives 28.999999999999996, so an amount that is cut off and not
  // rounded would be stored as 28 where 29 is expected below.
  await phone.type('请输入金额', '0.29')
  await phone.tap(first.username)
  await phone.tap('选择部分学生')
  await phone.tap(two[0].name)
  await phone.tap('确定')
  await phone.tap('可选择结束时间')
  await agree(phone)
  await phone.seesNo('可选择结束时间')

  phone.expectTrouble(/ERR_FAILED/)
  // Only the first submission is aborted. The form has to keep everything, since the second tap
  // sends it with no further input.
  await phone.page.route(/Collection\/add/, (route) => route.abort(), { times: 1 })
  await phone.tap('提交')
  await phone.sees(/网络/)
  await phone.tap('提交')
  // The whole first class is billed and one student of the second, which gives `one.length + 1`
  // unpaid bills.
  await phone.sees(`未交:${one.length + 1}人`)
  expect(pay.collections[0]).toMatchObject({ pay_amount: 29, classids: [first.id, second.id] })
  // Confirmed without turning the wheels, the deadline still leaves the families time to pay.
  expect(pay.collections[0].endtime - school.school.clock.now()).toBeGreaterThan(30 * MINUTE)

  await phone.tap('选择班级')
  await phone.page.getByRole('dialog').getByText(second.username).click()
  await agree(phone)
  await phone.seesNo('科技馆研学活动费')
  await phone.tap('作业本费')
  await phone.sees('已收(元)，全部班级')
  // The sum covers all classes, but the list of students shows one class at a time, so the count
  // here is that of the first class alone.
  await phone.tap(`未交(${one.length})`)

  // If a class fails to load, the page stays with the previous one.
  await phone.page.route(/Collection\/view/, (route) => route.abort(), { times: 1 })
  await phone.tap(second.username)
  await phone.sees(/网络/)
  await phone.tap(second.username)
  await phone.sees('未交(1)')
  await phone.sees(two[0].name)
  await phone.back()
  await chooseInMenu(phone, '作业本费', '修改')
  await phone.seesNo('缴费记录')
  // Tapping the chosen class takes it out of the fee. Only the one student of the second class is
  // left, hence 未交:1人 after saving.
  await phone.tap(first.username)
  await phone.tap('修改')
  await phone.sees('未交:1人')
  await chooseInMenu(phone, '作业本费', '删除')
  await agree(phone)
  await phone.sees('删除成功')
  await phone.seesNo('作业本费')
})

journey(
  'two devices change amounts of one fee: only the amount that both have changed is a question',
  async ({ phone, school, anotherPhone }) => {
    const tablet = await anotherPhone()
    // Amounts go to the rows by position. Both devices change the first row, to 1.50 and 2.50,
    // while only the tablet changes the second, to 3.50. Both open the fee before either saves.
    for (const [device, ...amounts] of [[phone, '1.50'] as const, [tablet, '2.50', '3.50'] as const]) {
      await comeBackAs(device, 'teacher', HOME)
      await chooseInMenu(device, '上月午餐费', '修改')
      await device.tap('已全选')
      for (const [at, amount] of amounts.entries())
        await device.page.getByPlaceholder('0.00').nth(at).fill(amount)
      await device.tap('确定')
      await device.seesNo('批量设置')
    }
    await phone.tap('修改')
    await phone.sees('修改成功')
    await tablet.tap('修改')
    await tablet.sees(/我的：.+￥2\.50\s+已保存：.+￥1\.50$/)
    await tablet.tap('用已保存的')
    await tablet.sees('修改成功')
    // The tablet gave up its 2.50 for the saved 1.50, but its 3.50 clashed with nothing and must
    // be kept. That leaves bills of 150 and 350, and none of 250.
    const changed = school.school.pay.bills.filter(({ pay_amount }) => [150, 250, 350].includes(pay_amount))
    expect(changed.map(({ pay_amount }) => pay_amount).sort()).toEqual([150, 350])
  },
)

journey('cash is marked with a picture, and a guardian is called', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', HOME)
  await phone.tap('科技馆研学活动费')
  await phone.sees('已收(元)')
  await phone.tap('未交(')
  await chooseInMenu(phone, '-￥85.00', '其他方式支付')
  await phone.type('请输入具体支付方式及说明', '改交现金')
  await phone.tap('上传')
  await phone.pickFile('相册中选择', 'public/static/images/logo.png')
  await phone.page.getByRole('button', { name: '删除logo' }).waitFor()
  await filesAreUploaded(phone)
  await phone.tap('确认标记')
  await agree(phone)
  await phone.sees('标记成功')
  await phone.tap('已交(')
  await chooseInMenu(phone, '改交现金', '详情')
  await phone.sees('附件说明:')
  await phone.back()
  await phone.tap('未交(')
  await chooseInMenu(phone, CHILD, '打电话')
  // A `tel:` link loads no page that could be checked, so the navigation request is read through
  // the browser's DevTools protocol. The listener must be in place before the click.
  const session = await phone.page.context().newCDPSession(phone.page)
  await session.send('Page.enable')
  const dialled = new Promise((resolve) =>
    session.on('Page.frameRequestedNavigation', ({ url }) => resolve(url)),
  )
  const father = phone.page.getByText(/陆嘉树（.+）1\d{10}/)
  // The text ends in the mobile number, a 1 and ten more digits, so the last eleven characters are
  // what has to be dialled.
  const mobile = (await father.innerText()).slice(-11)
  await father.click()
  expect(await dialled).toBe(`tel:${mobile}`)
})
