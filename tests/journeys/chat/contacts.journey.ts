import { expect, vi } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import { PATIENCE } from '../phone.ts'
import { acceptShares, shareIntoApp } from '../plugin.ts'
import { signIn } from '../sign-in.ts'
import { confirmed, CONTACTS, enterClass, homeClass, nameOf, openMenu, say, search } from './steps.ts'

journey('a group is made, renamed and ended on two phones', async ({ phone, anotherPhone, school }) => {
  const office = await anotherPhone()
  await Promise.all([comeBackAs(phone, 'teacher', CONTACTS), comeBackAs(office, 'office', CONTACTS)])
  await office.sees('部门群')
  await phone.sees('部门群')
  await phone.tap('新建')
  await phone.tap('发起群聊')
  await phone.tap(nameOf(school, 'office'))
  await phone.tap('完成(1)')
  await phone.sees('未填写群名')
  await phone.type('请输入群名称', '读书会')
  await phone.tap('完成(1)')
  await office.tap('进入读书会')
  await office.sees('没有消息')
  await say(phone, '周五见')
  await office.sees('周五见')
  await phone.page.getByLabel('已读', { exact: true }).waitFor()
  await office.back()

  await phone.tap('信息管理')
  await phone.tap('添加')
  await phone.tap(nameOf(school, 'leader'))
  await phone.tap('完成(1)')
  await phone.tap('删除')
  await phone.tap(`选择${nameOf(school, 'leader')}`)
  await phone.tap('移出群聊')
  await phone.tap('确定')
  await phone.seesNo(nameOf(school, 'leader'))
  await phone.tap('群聊名称')
  await phone.page.getByRole('textbox', { name: '群名称', exact: true }).fill('周五读书会')
  await phone.tap('提交')
  await phone.sees('修改成功')
  await office.sees('周五读书会(2)')
  await phone.tap('解散该群')
  await phone.tap('确定')
  await phone.sees('部门群')
  await Promise.all([phone.seesNo('周五读书会'), office.seesNo('周五读书会')])
})

journey('a group made and ended on a bad network is made once, and gone', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', CONTACTS)
  await phone.tap('新建')
  await phone.tap('发起群聊')
  await phone.tap(nameOf(school, 'office'))
  await phone.type('请输入群名称', '读书会')
  const groups = school.school.groups.length
  await loseReply(phone, '/Chat/chatGroupAdd')
  await phone.tap('完成(1)')
  await phone.sees('请检查网络是否正常')
  await phone.tap('完成(1)')
  await phone.sees('没有消息')
  expect(school.school.groups).toHaveLength(groups + 1)

  await phone.tap('信息管理')
  school.answer('POST /Chat/setChatTop', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
  await phone.tap('置顶聊天')
  await phone.sees('请稍后再试')
  await phone.page.getByRole('switch', { name: '置顶聊天', checked: false }).waitFor()
  await loseReply(phone, '/Chat/chatGroupDelete')
  await phone.tap('解散该群')
  await phone.tap('确定')
  await phone.sees('群聊不存在')
})

journey('who looks for a colleague finds the person, and the whole staff last', async ({ phone, school }) => {
  await comeBackAs(phone, 'office', CONTACTS)
  const colleague = nameOf(school, 'colleague')
  await search(phone, colleague)
  await phone.sees(colleague)
  const last = phone.page.locator('.qor-cell').filter({ visible: true }).last()
  expect(await last.innerText()).toMatch(/^全体教职工\(\d\d\)$/)
  await phone.tap(colleague)
  await phone.tap('消息')
  await phone.sees('没有消息')
  await phone.type('输入消息', '中午一起吃饭吗')
  await phone.doubleTap(phone.page.getByRole('button', { name: '发送', exact: true }))
  await phone.sees('中午一起吃饭吗')
  expect(await phone.page.getByText('点击 说话').count()).toBe(0)
})

journey(
  'a search leads to a guardian, and a message written offline arrives once',
  async ({ phone, school }) => {
    phone.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
    await comeBackAs(phone, 'teacher', CONTACTS)
    await search(phone, '138')
    await phone.sees('没有数据哦')
    await search(phone, nameOf(school, 'parent'))
    await phone.tap(nameOf(school, 'parent'))
    await phone.sees('(长按复制)')
    await phone.tap('消息')
    await phone.sees('今天好多了')

    await phone.page.context().setOffline(true)
    school.live.drop()
    await say(phone, '<b>多休息</b>')
    await phone.sees('消息会自动发出')
    await phone.page.getByLabel('发送中').waitFor()
    await phone.page.context().setOffline(false)
    await confirmed(phone)
    const copies = () => school.school.chat.messages.filter(({ content }) => content.includes('多休息'))
    expect(copies()).toHaveLength(1)
    await openMenu(phone, '<b>多休息</b>')
    await phone.tap('撤回')
    await phone.sees('撤回成功')
    expect(copies()).toHaveLength(0)

    await phone.tap('信息管理')
    await phone.tap('清除聊天记录')
    await phone.tap('确定')
    await phone.sees('没有消息')
  },
)

journey(
  'whose password was changed while the line was down signs in again, and nothing written is lost',
  async ({ phone, school, anotherPhone }) => {
    phone.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
    await signIn(phone, 'teacher')
    await phone.tap('通讯录')
    await phone.tap(`进入${homeClass(school).username}`)
    await phone.sees('今天的作文写得很认真')
    await phone.page.context().setOffline(true)
    school.live.drop()
    const computer = await anotherPhone()
    await comeBackAs(computer, 'teacher', '/pages_mine/password')
    await computer.type('请输入新密码', 'spring-26')
    await computer.type('请再输入新密码', 'spring-26')
    await computer.tap('提交')
    await vi.waitFor(() => expect(school.school.sessions.size).toBe(1), PATIENCE)

    await say(phone, '明天带尺子')
    await phone.type('输入消息', '还有圆规')
    await phone.page.context().setOffline(false)
    await phone.sees('登录已失效，请重新登录')
    await phone.type('请输入密码', 'spring-26')
    await phone.tap('登录')
    // After signing in again, the phone is back in the chat.
    await phone.sees('明天带尺子')
    await confirmed(phone)
    expect(await phone.page.getByLabel('输入消息').inputValue()).toBe('还有圆规')
  },
)

journey(
  'messages are forwarded in a chat above the first, which still sends afterwards',
  async ({ phone, school }) => {
    await phone.page.context().grantPermissions(['notifications', 'clipboard-read', 'clipboard-write'])
    await enterClass(phone, school, 'teacher')
    const before = school.school.chat.messages.length
    await openMenu(phone, '今天的作文写得很认真，表扬全班！')
    await phone.tap('多选')
    await phone.page.getByLabel('选择消息').last().check()
    await phone.tap('加入转发')
    await phone.tap('信息管理')
    await phone.sees('群聊名称')
    await phone.tap(nameOf(school, 'colleague'))
    await phone.tap('消息')
    await phone.sees('没有消息')
    await phone.tap('转发列表')
    await phone.tap('确认转发')
    await phone.tap('确定')
    await phone.sees('转发完成')
    await confirmed(phone)
    await phone.page.reload()
    await phone.sees('今天的作文写得很认真')
    for (const below of ['所属单位', '群聊名称']) {
      await phone.back()
      await phone.sees(below)
    }
    await phone.back()
    await say(phone, '大家早点休息')
    await phone.sees('大家早点休息')
    await confirmed(phone)
    expect(school.school.chat.messages.slice(before)).toMatchObject([
      { type: 'friend', content: '今天的作文写得很认真，表扬全班！' },
      { toId: homeClass(school).fromid, content: '大家早点休息' },
    ])

    await phone.back()
    await phone.tap('消息，有未读')
    await phone.sees('个通知未读')
    await phone.longPress(phone.page.getByRole('button', { name: /大家早点休息/ }))
    await phone.tap('公开聊天')
    await phone.sees('【公开】')
  },
)

journey('a file from another app goes to two chats', async ({ phone, school }) => {
  await acceptShares(phone)
  await comeBackAs(phone, 'teacher', CONTACTS)
  await shareIntoApp(phone, '提示音.mp3', 'ID3')
  const before = school.school.chat.messages.length
  await phone.sees('请选择接收人，分享“提示音.mp3”')
  await phone.tap('多选')
  await phone.tap(homeClass(school).username)
  await phone.tap('晚自习值班')
  await phone.tap('发送(2)')
  await phone.tap('分享')
  await phone.sees('分享完成')
  await phone.seesNo('最近聊天')
  const kinds = () => school.school.chat.messages.slice(before).map(({ msg }) => msg)
  await vi.waitFor(() => expect(kinds()).toEqual([3, 3]), PATIENCE)
})
