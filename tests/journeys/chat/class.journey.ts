import { expect, vi } from 'vitest'
import { postChat } from '../../../service/chat/messages.ts'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'
import {
  confirmed,
  CONTACTS,
  enterClass,
  filterClass,
  homeClass,
  nameOf,
  openMenu,
  PHOTO,
  say,
} from './steps.ts'

journey(
  'a notice is signed and counted, and a mail reaches the child',
  async ({ phone, anotherPhone, school }) => {
    const [student, parent] = [await anotherPhone(), await anotherPhone()]
    await Promise.all([enterClass(phone, school, 'teacher'), enterClass(parent, school, 'parent')])
    await phone.tap('更多功能')
    await phone.tap('通知')
    await say(phone, '明天九点到校')
    await parent.sees('明天九点到校')

    await comeBackAs(student, 'student', '/pages_index/message/message')
    await student.sees('2个通知未读')
    await student.tap(homeClass(school).username)
    await student.sees('明天九点到校')
    await student.sees('当前通知全部确认后，显示完整聊天记录')
    await say(student, '收到，我会带好水杯')
    await student.sees('有通知未确认')
    await student.tap('通知一键确认')
    await student.tap('确定')
    await student.seesNo('当前通知全部确认后')
    await student.tap('发送')
    await phone.sees('收到，我会带好水杯')

    await phone.page
      .getByRole('button', { name: /\(1\/\d+\) 通知/ })
      .last()
      .click()
    await phone.sees(/通知情况 \(1\/\d+\)/)
    await phone.page.getByRole('button', { name: `已读 ${nameOf(school, 'student')}` }).waitFor()

    await parent.tap('更多功能')
    await parent.tap('留言')
    await say(parent, '放学去奶奶家')
    await student.tap('放学去奶奶家')
    await student.sees('已通知家长')
    const voice = student.page.locator('[id^=chat-]', { hasText: '4"' })
    await voice.getByText('未读').waitFor()
    await voice.getByText('4"').click()
    await voice.getByText('未读').waitFor({ state: 'hidden' })
    await comeBackAs(parent, 'parent', '/pages_mine/message')
    await parent.sees('留言:放学去奶奶家,孩子已经查看')
  },
)

journey(
  'notices signed on one phone unlock the chat on the other',
  async ({ phone, anotherPhone, school }) => {
    const other = await anotherPhone()
    await enterClass(phone, school, 'parent')
    await phone.sees('当前通知全部确认后')
    await comeBackAs(other, 'parent', CONTACTS)
    await other.tap(`进入${homeClass(school).username}`)
    await other.tap('通知一键确认')
    await other.tap('确定')
    await phone.seesNo('当前通知全部确认后')
    await phone.sees('谁捡到一个蓝色水杯？')
  },
)

journey('a father signs two notices in a row on a slow line', async ({ phone, school }) => {
  const teacher = named(school.school, 'teacher')
  const mine = { id: teacher.uniquecode, content: 'notice[明天九点到校]', msg: 8, uuid: 'early' }
  postChat(school.school, school.live, teacher, { mine, to: { id: homeClass(school).fromid, type: 'group' } })
  await enterClass(phone, school, 'parent')
  const release = await holdRequests(phone.page, '/Chat/setChatRead')
  for (const text of ['周五下午召开家长会', '明天九点到校'])
    await phone.page.locator('[id^=chat-]', { hasText: text }).getByText('未确认').click()
  release()
  await phone.sees('通知已签收')
  await phone.seesNo('未确认')
})

journey(
  'a slow photo stays in its chat while the teacher writes to somebody else',
  async ({ phone, school }) => {
    await enterClass(phone, school, 'teacher')
    const before = school.school.chat.messages.length
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    await phone.page.route('**/Base/upload*', (route) => released.then(() => route.continue()))
    await phone.tap('更多功能')
    await phone.tap('图片')
    await phone.pickFile('相册中选择', PHOTO)
    await phone.page.getByLabel('发送中').waitFor()
    await phone.page
      .getByLabel(/的头像$/)
      .last()
      .click()
    await phone.tap('聊天')
    await phone.page.getByLabel('返回群聊').waitFor()
    await phone.type('输入消息', '还没写完')
    release()
    await phone.back()
    await phone.sees('先退出私聊再返回')
    await phone.tap('返回群聊')
    await phone.sees('今天的作文写得很认真')
    await confirmed(phone)
    expect(school.school.chat.messages.slice(before)).toMatchObject([
      { toId: homeClass(school).fromid, msg: 2 },
    ])
    await phone.page
      .getByLabel(/的头像$/)
      .last()
      .click()
    await phone.tap('聊天')
    await phone.page.getByLabel('返回群聊').waitFor()
    expect(await phone.page.getByLabel('输入消息').inputValue()).toBe('还没写完')
    expect(await phone.page.getByLabel('查看图片').count()).toBe(0)
    await phone.page.reload()
    await phone.page.getByLabel('返回群聊').waitFor()
    await phone.tap('发送')
    await confirmed(phone)
    expect(school.school.chat.messages.at(-1)).toMatchObject({ type: 'friend', content: '还没写完' })
  },
)

journey(
  'older messages come in front without moving the view, and filters find files to save and open',
  async ({ phone, school }) => {
    await enterClass(phone, school, 'teacher')
    const list = phone.page.getByRole('log')
    const toTop = async () => {
      await list.hover()
      await phone.page.mouse.wheel(0, -9000)
      await phone.page.waitForFunction(() => document.querySelector('[role=log]')?.scrollTop === 0)
    }
    await toTop()
    const top = phone.page.locator(`#${await list.locator('[id^=chat-]').first().getAttribute('id')}`)
    const place = (await top.boundingBox())!.y
    await phone.tap('查看更早的消息')
    await list.locator('[id^=chat-2-]').last().waitFor()
    await vi.waitFor(async () => expect((await top.boundingBox())!.y).toBeCloseTo(place, -1), PATIENCE)
    await toTop()

    await filterClass(phone, school, '文件')
    await phone.sees('期末复习计划.docx')
    await phone.sees('———没有更多消息了———')
    await openMenu(phone, '期末复习计划.docx')
    await phone.tap('保存')
    await phone.sees(/保存路径:.*期末复习计划.docx/)
    await phone.tap('第三单元练习.pdf')
    await phone.tap('关闭')

    await filterClass(phone, school, '图片')
    await openMenu(phone, phone.page.getByLabel('查看图片').last())
    await phone.tap('保存')
    await phone.sees('保存图片到相册')
    await phone.page.getByLabel('查看图片').last().click()
    await phone.sees('2 / 2')
  },
)

journey('a clock-in photo and a voice message go to the class', async ({ phone, school }) => {
  await phone.page.context().grantPermissions(['notifications', 'geolocation', 'camera', 'microphone'])
  await phone.page.context().setGeolocation({ latitude: 32.05, longitude: 118.8 })
  await enterClass(phone, school, 'teacher')
  const before = school.school.chat.messages.length
  await phone.tap('更多功能')
  await phone.tap('打卡')
  // Phones may end the app while the camera is open.
  await phone.sees('点击拍照打卡')
  await phone.page.reload()
  await phone.tap('点击拍照打卡')
  await phone.pickFile('图书馆', PHOTO)
  await phone.sees('江苏省南京市玄武区图书馆')
  await phone.tap('确定')
  await phone.tap('语音输入')
  await phone.tap('点击 说话')
  await phone.sees(/00:00:0[1-9]/)
  await phone.back()
  await answerDialog(phone, '录音未发送', '取消')
  await phone.tap('点击 结束')
  const kinds = () => school.school.chat.messages.slice(before).map(({ msg }) => msg)
  await vi.waitFor(() => expect(kinds()).toEqual([2, 5]), PATIENCE)
  await phone.tap('键盘输入')
  await phone.tap('表情')
  await openMenu(phone, phone.page.getByRole('button', { name: /播放语音/ }).last())
  await phone.tap('多选')
  await phone.page.getByLabel('选择消息').last().check()
})

journey(
  'a photo and a document that got stuck and an unsent text are still there after a reload, and go out once',
  async ({ phone, school }) => {
    await enterClass(phone, school, 'parent')
    const before = school.school.chat.messages.length
    // Two files of the same second may come back in either order.
    const sent = () => school.school.chat.messages.slice(before).sort((a, b) => a.msg - b.msg)
    phone.expectTrouble(/Base\/upload/)
    await phone.page.route('**/Base/upload*', (route) => route.abort())
    await phone.tap('更多功能')
    await phone.tap('图片')
    await phone.pickFile('相册中选择', PHOTO)
    const again = phone.page.getByRole('button', { name: '发送失败，点击重发' })
    await again.waitFor()
    await phone.tap('更多功能')
    await phone.pickFile('文件', { name: '假条(1).txt', mimeType: 'text/plain', buffer: Buffer.from('病假') })
    await again.nth(1).waitFor()
    const areKept = () =>
      Object.keys(localStorage).filter((name) => name.startsWith('unsentfile/')).length === 2
    await phone.page.waitForFunction(areKept)
    await phone.page.reload()
    await again.nth(1).waitFor()
    await phone.page.unroute('**/Base/upload*')
    await again.first().click()
    await confirmed(phone)
    await again.click()
    await confirmed(phone)
    expect(sent()).toMatchObject([{ msg: 2 }, { msg: 6 }])

    await phone.tap('更多功能')
    await phone.tap('留言')
    await phone.type('输入消息', '放学等我')
    const holds = (text: string) =>
      vi.waitFor(
        async () => expect(await phone.page.getByLabel('输入消息').inputValue()).toBe(text),
        PATIENCE,
      )
    await phone.page.reload()
    await holds('放学等我')
    await phone.back()
    await phone.tap(`进入${homeClass(school).username}`)
    await phone.tap('发送')
    await confirmed(phone)
    await phone.page.reload()
    await phone.sees('周五下午召开家长会')
    await holds('')
    expect(await again.count()).toBe(0)
    expect(sent()).toMatchObject([
      { msg: 2 },
      { msg: 6, content: expect.stringContaining('[假条(1).txt][txt][6]') },
      { msg: 9, content: 'email[放学等我]' },
    ])
  },
)

journey(
  'who has left the chat is told that a photo was not sent, and there why',
  async ({ phone, school }) => {
    phone.expectTrouble(/Base\/upload/)
    await enterClass(phone, school, 'teacher')
    let fail = () => {}
    const hasLeft = new Promise<void>((resolve) => (fail = resolve))
    await phone.page.route('**/Base/upload*', (route) => hasLeft.then(() => route.abort()))
    await phone.tap('更多功能')
    await phone.tap('图片')
    await phone.pickFile('相册中选择', PHOTO)
    await say(phone, '这是今天的作业')
    await phone.back()
    await phone.sees('部门群')
    fail()
    await phone.sees(`${homeClass(school).username}：文件没有发出`)
    await phone.tap(`进入${homeClass(school).username}`)
    await phone.page.route('**/Base/upload*', (route) => route.fulfill({ status: 413, body: 'Too Large' }))
    await phone.tap('发送失败，点击重发')
    await phone.sees('文件大小超过限制')
  },
)

journey('the last message stays in view above a long reply', async ({ phone, school }) => {
  const { page } = phone
  await enterClass(phone, school, 'teacher')
  // As high as the rest of the screen above the keyboard.
  await page.setViewportSize({ width: 360, height: 430 })
  await page.getByLabel('输入消息').focus()
  const end = async (selector: string) => {
    const { y, height } = (await page.locator(selector).last().boundingBox())!
    return y + height
  }
  const distance = async () => Math.abs((await end('.chat-list .row')) - (await end('.chat-list')))
  for (const line of ['各位家长：', '明天下午家长会', '请带笔和本子', '三点在本班教室']) {
    await page.keyboard.type(line)
    await page.keyboard.press('Shift+Enter')
    // Browsers scroll by whole pixels.
    await vi.waitFor(async () => expect(await distance()).toBeLessThan(1), PATIENCE)
  }
})

journey('who leaves while messages are being forwarded is asked first', async ({ phone, school }) => {
  await enterClass(phone, school, 'teacher')
  await openMenu(phone, '今天的作文写得很认真，表扬全班！')
  await phone.tap('多选')
  const places = [-1, -2, -3, -4, -5]
  for (const place of places) await phone.page.getByLabel('选择消息').nth(place).check()
  await phone.tap('加入转发')
  const { messages } = school.school.chat
  const before = messages.length
  await phone.longPress(phone.page.getByLabel('转发列表'))
  await answerDialog(phone, '全部转发吗')
  await phone.back()
  await answerDialog(phone, '转发未完成', '取消')
  await phone.sees('转发完成')
  expect(messages.length - before).toBe(places.length)
  await phone.back()
  await phone.seesNo('今天的作文写得很认真')
})

journey(
  'what a class writes while the conversations load after a break isn’t lost',
  async ({ phone, school }) => {
    const { fromid, username } = homeClass(school)
    await comeBackAs(phone, 'teacher', '/pages_index/message/message')
    await phone.sees(username)
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    await phone.page.route('**/Chat/getMsgList*', async (route) => {
      const response = await route.fetch()
      await released
      await route.fulfill({ response })
    })
    const isBack = new Promise<void>((resolve) => {
      phone.page.on('websocket', (socket) =>
        socket.on('framereceived', ({ payload }) => {
          if (String(payload).includes('"type":"login"')) resolve()
        }),
      )
    })
    school.live.drop()
    await isBack
    const father = named(school.school, 'parent')
    const mine = { id: father.uniquecode, content: '校车晚到十分钟', uuid: 'late-bus' }
    postChat(school.school, school.live, father, { mine, to: { id: fromid, type: 'group' } })
    release()
    await phone.sees('校车晚到十分钟')
  },
)

journey(
  'a recalled message disappears from everybody’s chat, and who reads further up isn’t moved',
  async ({ phone, anotherPhone, school }) => {
    const father = await anotherPhone()
    await Promise.all([enterClass(phone, school, 'teacher'), enterClass(father, school, 'parent')])
    await say(phone, '明天不用交作业')
    await father.sees('明天不用交作业')
    const { fromid } = homeClass(school)
    const student = named(school.school, 'student')
    const answers = Array.from({ length: 20 }, (_, index) => `回答${index + 1}`)
    for (const content of answers) {
      const mine = { id: student.uniquecode, content, uuid: content }
      postChat(school.school, school.live, student, { mine, to: { id: fromid, type: 'group' } })
    }
    const seeMessage = async ({ page }: Phone) => {
      await page.getByText('回答20').waitFor()
      await page.getByRole('log').hover()
      await vi.waitUntil(async () => {
        await page.mouse.wheel(0, -200)
        return page.getByText('明天不用交作业').isVisible()
      }, PATIENCE)
    }
    await Promise.all([phone, father].map(seeMessage))
    // Now the message is just above the view.
    await father.page.getByText('回答2', { exact: true }).evaluate((row) => row.scrollIntoView())
    const read = father.page.getByText('回答3', { exact: true })
    const place = (await read.boundingBox())!.y
    await openMenu(phone, '明天不用交作业')
    await phone.tap('撤回')
    await phone.sees('撤回成功')
    await father.seesNo('明天不用交作业')
    await vi.waitFor(async () => expect((await read.boundingBox())!.y).toBeCloseTo(place, -1), PATIENCE)
  },
)

journey('where WebSockets are blocked, a recalled message stays recalled', async ({ phone, school }) => {
  let isBlocked = true
  phone.expectTrouble(/WebSocket/)
  await phone.page.routeWebSocket(/\/socket/, (socket) => {
    if (isBlocked) void socket.close()
    else socket.connectToServer()
  })
  await enterClass(phone, school, 'teacher')
  const { messages } = school.school.chat
  const before = messages.length
  await say(phone, '这是写给别的班的')
  await openMenu(phone, '这是写给别的班的')
  await phone.tap('撤回')
  await phone.sees('撤回成功')
  isBlocked = false
  await phone.page.reload()
  await say(phone, '明天见')
  await phone.sees('明天见')
  await confirmed(phone)
  expect(messages.slice(before).map(({ content }) => content)).toEqual(['明天见'])
})
