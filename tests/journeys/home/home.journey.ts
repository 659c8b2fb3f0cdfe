/*
 * Walks through the home page as guests, teachers and a bureau see it, and through what a scanned
 * code sets off. The journeys change the data in `school.school` and then cause the app to look
 * again: by a message over the socket, a dropped connection, or a pull on the page. What the app
 * sends is checked too, by watching its requests or by what the terminal has heard. Checks that
 * hang on the socket are repeated, as nothing tells the journey when it is connected.
 */
import { expect, vi } from 'vitest'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { openTerminal, scan } from '../scanning.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog } from '../steps.ts'

/**
 * A failed check is tried again after 500 ms, for up to 20 seconds, so about 40 times at most.
 */
const PATIENCE = { timeout: 20_000, interval: 500 }

journey('signed out, a class code opens the registration', async ({ phone }) => {
  await phone.open()
  await scan(phone, 'act=add&code=cls4567890123456')
  await phone.page.waitForURL(/classes\/stureg/)
})

journey('who signs in from “我的” finds the class switcher at home', async ({ phone }) => {
  await phone.open('/pages/mine/mine')
  await phone.tap('登录')
  await phone.tap('我已阅读并同意')
  await phone.type('账号或手机号', 'teacher')
  await phone.type('请输入密码', PASSWORD)
  await phone.tap('登录')
  await phone.tap('主页')
  await phone.page.getByRole('button', { name: '七年级1班' }).waitFor()
})

journey('a teacher’s morning: notices, checks, the other class', async ({ phone, school }) => {
  await signIn(phone, 'teacher')
  await phone.sees('青禾实验学校')
  await phone.sees('关于期末复习与考试安排的通知')
  await phone.sees('科学课上的“火山爆发”')
  // The number may stand in an element or on a line of its own, so white space is allowed around
  // it.
  expect(await phone.page.getByRole('button', { name: /^消息通知/ }).textContent()).toMatch(
    /您有\s*3\s*条消息待查看/,
  )

  await phone.tap('常规检查')
  await phone.sees('食堂食品安全检查结果')
  await phone.tap('通知公告')
  // Copying an existing announcement fills the fields that don't matter here. Times are in
  // seconds, while Date.now() counts milliseconds. The entry has to be there before the message
  // below makes the app look for it.
  school.school.news.announcements.push({
    ...school.school.news.announcements[0]!,
    id: 599,
    title: '食堂今天有饺子',
    create_time: Date.now() / 1000,
  })
  const everybody = school.school.members.map(({ uniquecode }) => uniquecode)
  // Repeated, as on a slow machine the socket connects after the page is shown.
  await vi.waitFor(async () => {
    // The message may be sent several times before the text shows up. The count of 1 also makes
    // sure that repeated messages don't list the announcement twice.
    school.live.tell(everybody, 'server', { type: 'Notice', total: 1 })
    expect(await phone.page.getByText('食堂今天有饺子').count()).toBe(1)
  }, PATIENCE)

  await phone.tap('七年级1班')
  await phone.tap('七年级2班')
  await phone.sees('七年级2班')
  // After an outage the app signs in again by itself, which must not change the selected class.
  const isBack = phone.page.waitForResponse(/getMsgList/)
  // The wait for the response is already set up, as the answer could otherwise come before anybody
  // listens.
  school.live.tell(everybody, 'server-restore', {})
  await isBack
  await phone.sees('七年级2班')

  await phone.page.reload()
  await phone.sees('食堂今天有饺子')
})

journey(
  'back from a break of the socket alone, home catches up with one address book',
  async ({ phone, school }) => {
    await signIn(phone, 'teacher')
    await phone.sees('关于期末复习与考试安排的通知')
    const { members, news } = school.school
    // Repeated, as on a slow machine the socket connects after the page is shown.
    await vi.waitFor(async () => {
      const everybody = members.map(({ uniquecode }) => uniquecode)
      school.live.tell(everybody, 'server', { toast: '晚上停水' })
      // Several sendings may leave several toasts on the page at once, so any number above 0 will
      // do.
      expect(await phone.page.getByText('晚上停水').count()).toBeGreaterThan(0)
    }, PATIENCE)

    // Requests are recorded only now that the socket has proved to be connected. The address book
    // that was loaded on the way here would otherwise spoil the count of 1.
    const addressBooks: string[] = []
    phone.page.on('request', (request) => {
      if (request.url().includes('getMsgList')) addressBooks.push(request.url())
    })
    // The connection is dropped before the announcement is added, and no message tells of it. So
    // the app can find it only by catching up on its own.
    school.live.drop()
    news.announcements.push({
      ...news.announcements[0]!,
      id: 599,
      title: '食堂今天有饺子',
      create_time: Date.now() / 1000,
    })
    await phone.sees('食堂今天有饺子')
    // The news may come first: they are loaded after the sign-in, the address book with the new connection.
    await vi.waitFor(() => expect(addressBooks).toHaveLength(1), PATIENCE)
  },
)

journey('the bureau sees its departments, and no checks', async ({ phone }) => {
  await signIn(phone, 'bureau')
  await phone.sees('青禾市教育体育局')
  await phone.sees('顾景行')
  await phone.sees('关于召开全市教育工作会议的通知')
  for (const name of ['办公室', '人事科', '计财科', '更多']) await phone.sees(name)
  await phone.seesNo('常规检查')
  await phone.seesNo('校园圈')
})

journey('whoever pulls the page down sees what is new', async ({ phone, school }) => {
  await phone.open()
  await phone.sees('科学课上的“火山爆发”')
  const [post] = school.school.news.posts
  school.school.news.posts.push({ ...post!, id: 899, title: '新来的小兔子', create_time: Date.now() / 1000 })
  await phone.drag('青禾实验学校', { y: 180 })
  await phone.sees('加载中...')
  await phone.sees('新来的小兔子')
  await phone.seesNo('加载中...')
})

journey(
  'a scanned screen signs the school in, with the class only if the teacher agrees',
  async ({ phone }) => {
    // Nobody is signed in yet, so the code is turned down whatever terminal it names.
    await phone.open()
    await scan(phone, 'schoolLogin+nobody')
    await phone.sees('请登录后再扫码')

    await signIn(phone, 'teacher')
    await phone.sees('七年级1班')
    const terminal = await openTerminal(phone)
    await scan(phone, `schoolLogin+${terminal.id}`)
    await phone.sees('同时登录班级?')
    await phone.tap('取消')
    // The comparison is exact: after the refusal the terminal gets the school's code and no class.
    await vi.waitFor(() => expect(terminal.heard).toEqual([{ unitcode: 'sch101' }]), PATIENCE)

    await scan(phone, `personLogin+${terminal.id}`)
    await phone.tap('班级切换')
    await phone.sees(/账号“teacher”和密码，以及当前班级，将发送到/)
    await answerDialog(phone, '发送登录密码?')
    const withClass = { username: 'teacher', classid: 14 }
    // Each accepted scan adds one entry to `heard`, so the index follows the order of the scans: 0
    // for the school, 1 for the person, 2 for teaching. Further fields, such as the password, are
    // let through.
    await vi.waitFor(() => expect(terminal.heard[1]).toMatchObject(withClass), PATIENCE)

    await scan(phone, `teachLogin+${terminal.id}`)
    await answerDialog(phone, '发送登录密码?')
    await vi.waitFor(() => expect(terminal.heard[2]).toMatchObject({ username: 'teacher' }), PATIENCE)
    terminal.close()
    await scan(phone, `schoolLogin+${terminal.id}`)
    await phone.sees('对方不在线')

    // A text without one of the known beginnings is shown as it is and can be copied.
    await scan(phone, '器材室 3号柜')
    await phone.sees('器材室 3号柜')
    // Some browsers only let a page write to the clipboard after a tap.
    await phone.page.context().grantPermissions(['clipboard-write'])
    await answerDialog(phone, '器材室 3号柜', '复制')
    await phone.sees('扫码已复制')
  },
)
