/*
 * Follows news and the class's day across several people's phones, from a visitor's search to a
 * notice that appears in a parent's open list. The steps go through the pages, while the results
 * are often checked in the service's own records, which the test shares and sometimes changes
 * directly. Uploads, replies and a script are held back or lost on purpose to reach the moments in
 * between. A listener for a request or reply is therefore created before the tap that causes it
 * and awaited afterwards.
 */
import { expect, vi } from 'vitest'
import { pdfOf } from '../../../service/core/index.ts'
import { encodeQR } from 'qr'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply, requestFails } from '../network.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { acceptShares, shareIntoApp } from '../plugin.ts'
import { openTerminal, scan } from '../scanning.ts'
import { signIn } from '../sign-in.ts'
import { write } from '../steps.ts'

/**
 * Only visible tabs count, and only those with one of these five names: a visitor gets two of
 * them, a teacher five.
 */
const tabs = (phone: Phone) =>
  phone.page.getByRole('tab').filter({ visible: true, hasText: /通知公告|行事历|常规检查|校园圈|安全管理/ })

async function openNews(phone: Phone) {
  await phone.tap('校务平台')
  await phone.page.getByPlaceholder('输入日期或标题').waitFor()
}

journey(
  'a visitor reads and searches; a teacher’s unsent change waits for her',
  async ({ phone, school }) => {
    await phone.open()
    await openNews(phone)
    await phone.sees('家长开放日邀请函')
    expect(await tabs(phone).allInnerTexts()).toEqual(['通知公告', '校园圈'])
    await phone.type('输入日期或标题', '#读书节')
    await phone.page.keyboard.press('Enter')
    await phone.seesNo('家长开放日邀请函')
    await phone.tap('校园读书节活动方案')
    await phone.sees('翻开一页，遇见世界')
    // The post is open at this point, so the missing button shows that a visitor can read it but
    // not edit it.
    await phone.seesNo('修改')

    await signIn(phone, 'teacher')
    await openNews(phone)
    expect(await tabs(phone).count()).toBe(5)
    await phone.tap('校园圈')
    await phone.tap('每班认领一棵小树')
    await phone.tap('修改')
    await phone.type('请输入标题', '我们班的小树苗')
    await phone.back()
    await phone.sees('未提交,是否退出?')
    await phone.tap('确定')
    await phone.tap('每班认领一棵小树')
    await phone.sees('标题:')
    // Leaving was confirmed without sending, yet the form opens again with the changed title.
    expect(await phone.page.getByPlaceholder('请输入标题').inputValue()).toBe('我们班的小树苗')
    await phone.tap('提交')
    await phone.sees('我们班的小树苗')
    expect(school.school.news.posts[2].title).toBe('我们班的小树苗')
  },
)

journey(
  'a notice with a picture and a PDF reaches a parent’s open list',
  async ({ phone, anotherPhone, school }) => {
    const parent = await anotherPhone()
    // Both can sign in at the same time because each has a phone of their own.
    await Promise.all([signIn(parent, 'parent'), signIn(phone, 'admin')])
    await Promise.all([openNews(parent), openNews(phone)])
    await parent.tap('家长开放日邀请函')
    await parent.sees('诚邀您走进课堂')
    await parent.back()
    await phone.tap('发布')
    await phone.type('请输入标题', '元旦汇演节目单')
    await write(phone, '欢迎家长到场观看。')
    await phone.tap('提交')
    // The first attempt lacks a type on purpose, to see that the form refuses it before one is
    // chosen.
    await phone.sees('类型不能为空')
    await phone.tap('请选择类型')
    await phone.page.getByRole('option', { name: '通知公告' }).click()
    // Puts the cursor into the text, where the picture is to be inserted.
    await phone.page.locator('[contenteditable=true]').click()
    // Keeps the upload open until `release` is called. Without this a fast upload could be over
    // before the form is submitted, and the request to wait would not appear.
    const release = await holdRequests(phone.page, '/Base/upload')
    // Not awaited here: the request starts only after the file is picked, and a listener created
    // later could miss it.
    const isUploading = phone.page.waitForRequest(/Base\/upload/)
    await phone.tap('插入图片')
    await phone.pickFile('相册中选择', {
      name: '海报.gif',
      mimeType: 'image/gif',
      buffer: Buffer.from(encodeQR('元旦', 'gif', { scale: 8 })),
    })
    await isUploading
    await phone.tap('提交')
    await phone.sees('请稍等上传完成')
    release()
    // The address under /uploads/ shows that the picture now comes from the service, so the upload
    // is complete.
    await phone.page.locator('[contenteditable=true] img[src*="/uploads/"]').waitFor()
    await phone.tap('上传')
    const uploaded = phone.page.waitForResponse(/Base\/upload/)
    await phone.pickFile('文件', {
      name: '节目单.pdf',
      mimeType: 'application/pdf',
      buffer: Buffer.from(pdfOf([['Programme']])),
    })
    await uploaded
    await phone.tap('预览全文')
    await phone.page.getByRole('link', { name: /节目单/ }).waitFor()
    await phone.tap('提交')
    await phone.sees('发布成功')
    // The newest announcement is the last one. Its attachment is stored as the file's address, a
    // comma and the name without its ending, hence `.pdf,节目单`.
    expect(school.school.news.announcements.at(-1)).toMatchObject({
      content: expect.stringContaining('<img'),
      attach: expect.stringContaining('.pdf,节目单'),
    })

    // The parent went back to the list before the notice was written and hasn't reloaded it. The
    // new notice has to appear there, and as the first visible heading.
    await parent.sees('元旦汇演节目单')
    expect(
      await parent.page.getByRole('heading', { level: 3 }).filter({ visible: true }).first().innerText(),
    ).toBe('元旦汇演节目单')
    await parent.tap('元旦汇演节目单')
    await parent.page.getByRole('link', { name: /节目单/ }).click()
    await parent.sees('保存路径:')
  },
)

journey('the bureau writes to the leaders below', async ({ phone, anotherPhone }) => {
  const [leader, teacher] = [await anotherPhone(), await anotherPhone()]
  await Promise.all([signIn(phone, 'bureau'), signIn(leader, 'leader'), signIn(teacher, 'teacher')])
  await phone.sees('人事科')
  await phone.tap('更多')
  await phone.tap('督导室')
  await phone.tap('发布')
  await phone.type('请输入标题', '校长述职安排')
  await phone.tap('下级领导')
  await write(phone, '每人十五分钟。')
  // Goes to the preview and back to the form, which must keep the title, the text and the choice
  // of readers.
  await phone.tap('预览全文')
  await phone.tap('修改')
  await phone.tap('提交')
  await phone.sees('【下级领导可见】')

  await Promise.all([openNews(leader), openNews(teacher)])
  await leader.sees('【督导室】校长述职安排')
  // Waits for a notice that the teacher may see first. Without it the next check could pass merely
  // because the list was still empty.
  await teacher.sees('【办公室】关于召开全市教育工作会议的通知')
  await teacher.seesNo('校长述职安排')
})

journey('a leader asks who reported the repairs', async ({ phone, school }) => {
  const leader = school.school.members.find(({ nick }) => nick === 'leader')!
  const reports = school.school.repair.reports.filter(({ school_id }) => school_id === leader.school_id)
  // Dated to the service's present before the leader signs in, so that the age of a report can't
  // decide whether it is counted.
  for (const report of reports) report.create_time = school.school.clock.now()
  const nameOf = (id: number) => school.school.members.find(({ mem_id }) => mem_id === id)!.name
  await signIn(phone, 'leader')
  await phone.tap('工作台')
  await phone.tap('办公管理数据')
  await phone.page.getByRole('tab', { name: '报修服务' }).click()
  const ring = phone.page.getByRole('img', { name: /水电维修/ })
  const plumbing = reports.filter(({ type }) => type === 0)
  await ring.locator('canvas, svg').first().waitFor()
  // The label of the ring names each kind with its number, so the count can be read without
  // looking at the drawing.
  expect(await ring.getAttribute('aria-label')).toContain(`水电维修 ${plumbing.length}`)

  const name = nameOf(plumbing[0].mem_id)
  await phone.tap('搜索')
  await phone.type('请输入搜索词', name)
  // Taps right of the top, where the first segment begins. Repeated, as the chart may still be drawing.
  const { width } = (await ring.boundingBox())!
  // The click has worked once the exact text 水电维修 stands on the page twice. The label of the ring
  // is an attribute and isn't counted as text. With a width of 300 the click lands at x = 158.
  await vi.waitFor(async () => {
    await ring.click({ position: { x: width / 2 + 8, y: 45 } })
    expect(await phone.page.getByText('水电维修', { exact: true }).count()).toBe(2)
  }, PATIENCE)
  // Compares names and not ids, so reports of two people with the same name add up. The text of a
  // row has no gap between its cells: three reports give the name directly followed by 3.
  const own = plumbing.filter(({ mem_id }) => nameOf(mem_id) === name)
  expect(await phone.page.locator('tbody tr').allTextContents()).toEqual([`${name}${own.length}`])
})

journey('a teacher looks at her class’s day and sends the class to a terminal', async ({ phone, school }) => {
  await signIn(phone, 'teacher')
  await phone.sees('七年级1班')
  await phone.tap('翻转课堂')
  await phone.sees('周五班会：我的阅读计划')
  await phone.tap('英语')
  await phone.seesNo('预习提纲')
  await phone.sees('Unit 3 练习单')

  const terminal = await openTerminal(phone)
  await phone.tap('班级工具')
  await scan(phone, `classLogin+${terminal.id}`, '扫码换班')
  await phone.sees('班级切换中...')
  const { id: classid, tmppwd } = school.school.classes[3]
  // Polls, as the login reaches the terminal some time after the scan. Comparing the whole list
  // also proves that it heard exactly one login.
  await vi.waitFor(() => expect(terminal.heard).toEqual([{ classid, tmppwd }]), PATIENCE)
  terminal.close()
})

journey(
  'a parent likes the class’s day and suggests something, which the teacher and the school learn',
  async ({ phone, anotherPhone, school }) => {
    const words = '课文可以多读一遍'
    const [teacher, office] = [await anotherPhone(), await anotherPhone()]
    await Promise.all([signIn(phone, 'parent'), signIn(teacher, 'teacher')])
    for (const one of [phone, teacher]) {
      await one.sees('七年级1班')
      await one.tap('翻转课堂')
      await one.sees('【诵读·语文】春晓')
    }
    const likes = (one: Phone) => one.page.getByRole('button', { name: /点赞\s*1/ }).waitFor()
    await phone.tap('点赞')
    // Only the parent taps, but the teacher's open page must show the like as well.
    await Promise.all([likes(phone), likes(teacher)])

    const field = phone.page.getByPlaceholder('输入您的建议')
    await phone.tap('建议')
    const { width, height } = phone.page.viewportSize()!
    // Stands for the height that is left when a keyboard covers part of the screen.
    const withKeyboard = 300
    await phone.page.setViewportSize({ width, height: withKeyboard })
    // Twenty lines make the field want more room than there is. The button's lower edge must still
    // lie above 300: a top of 240 and a height of 40 give 280, which passes.
    await field.fill('多读\n'.repeat(20))
    const button = await phone.page.getByRole('button', { name: '提交' }).boundingBox()
    expect(button!.y + button!.height).toBeLessThan(withKeyboard)
    await phone.page.setViewportSize({ width, height })
    await field.fill(words)
    // Aborted before it reaches the service, so the first attempt stores nothing.
    await phone.page.route('**/addSuggest*', (route) => route.abort(), { times: 1 })
    const submit = async () => {
      // Listens before the tap, as the failure can come at once.
      const lost = requestFails(phone, 'addSuggest')
      await phone.tap('提交')
      await lost
    }
    await submit()
    await phone.page.reload()
    await phone.tap('建议')
    // The words must survive both the failure and the reload. They may be filled in a little later
    // than the field appears, hence the polling.
    await vi.waitFor(async () => expect(await field.inputValue()).toBe(words), PATIENCE)
    // This time the service stores the suggestion and only the reply is lost, so the app can't
    // tell the two failures apart.
    await loseReply(phone, '/Course.Parentes/addSuggest')
    await submit()
    await phone.tap('提交')
    await field.waitFor({ state: 'hidden' })
    // Of three attempts the first stored nothing, the second stored the letter and the third
    // repeated it. One letter means that the repetition wasn't stored again.
    expect(school.school.mailbox.letters.filter(({ content }) => content.includes(words))).toHaveLength(1)

    await comeBackAs(office, 'office', '/pages_work/mailbox/mailbox')
    await office.sees(words)
  },
)

journey(
  'a student follows the class’s day to a notice, a lesson and the plans',
  async ({ phone, school }) => {
    phone.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
    await signIn(phone, 'student')
    // Waits in the storage for the class to be loaded, as a student's home page doesn't show it.
    await phone.page.waitForFunction(() => localStorage.getItem('lifeData.vuex_user')?.includes('七年级1班'))
    await phone.tap('翻转课堂')
    await phone.page.getByRole('button', { name: /周五班会：我的阅读计划/ }).click()
    await phone.page.waitForURL(/classnotice\/detail/)
    await phone.back()
    await phone.page.getByRole('button', { name: /Unit 3 练习单/ }).click()
    await phone.page.waitForURL(/prepare\/detail/)
    await phone.back()
    await phone.page.context().setOffline(true)
    // Changed in the service while the phone is offline, so the new title can only show if the
    // page loads the day again after reconnecting.
    const notice = school.school.office.classNotices.find(({ title }) => title === '周五班会：我的阅读计划')!
    notice.title = '班会改到下周一'
    await phone.page.context().setOffline(false)
    await phone.sees('班会改到下周一')
    await phone.seesNo('点赞')
    await phone.tap('更多')
    await phone.sees(/学年 七年级1班/)
  },
)

journey(
  'a file shared into an own notice is waited for, and can be taken off again',
  async ({ phone, school }) => {
    await acceptShares(phone)
    await signIn(phone, 'office')
    await openNews(phone)
    await phone.tap('图书馆自助借阅机启用说明')
    await phone.sees('修改')
    // The function given to a promise runs immediately, so the real resolver is in place before
    // anything can call this.
    let finishUpload = () => {}
    const held = new Promise<void>((resolve) => (finishUpload = resolve))
    await phone.page.route(/Base\/upload/, (route) => held.then(() => route.continue()))
    await shareIntoApp(phone, '借阅须知.txt', '每人三本')
    await phone.sees('导入借阅须知.txt吗')
    await phone.tap('确定')
    await phone.sees('附件:')
    await phone.tap('提交')
    await phone.sees('请稍等上传完成')
    finishUpload()
    await phone.tap('预览全文')
    // A link into uploads/ appears in the preview only with the finished file, so the form can be
    // submitted now.
    await phone.page.locator('[data-href*="uploads/"]', { hasText: '借阅须知' }).waitFor()
    await phone.tap('提交')
    await phone.sees('修改成功')
    // Holds the record itself and not a copy, so the check at the end sees what the second edit
    // did to it.
    const notice = school.school.news.announcements[3]
    expect(notice.attach).toContain('.txt,借阅须知')

    await phone.tap(notice.title)
    await phone.tap('修改')
    await phone.page.getByRole('button', { name: /^删除借阅须知/ }).click()
    await phone.tap('确定')
    await phone.tap('提交')
    await vi.waitFor(() => expect(notice.attach).toBe(''), PATIENCE)
  },
)

journey(
  'a photo opens without the notice around it, and not over the page that follows',
  async ({ phone }) => {
    const { page } = phone
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    // Holds back the script of the image viewer, so that the page can be left while the photo is
    // still opening.
    await page.route('**/assets/ImageViewer*', (route) => released.then(() => route.continue()))
    await comeBackAs(phone, 'teacher', '/pages_teach/classnotice/index')
    const photo = page.locator('.qor-card img').first()
    await photo.click()
    await phone.sees('加载中...')
    await phone.tap('发布')
    await page.waitForURL(/classnotice\/add/)
    await phone.seesNo('加载中...')
    // Waits for the late script itself. Otherwise the count of dialogs below could be taken before
    // the viewer had a chance to open.
    const arrived = page.waitForEvent('requestfinished', (file) => /ImageViewer.*js/.test(file.url()))
    release()
    await arrived
    await phone.back()
    await page.waitForURL(/classnotice\/index/)
    // `count` doesn't wait, which is why the script and the return to the list are awaited first.
    expect(await page.getByRole('dialog').count()).toBe(0)
    await photo.click()
    await page.getByRole('dialog').waitFor()
    // Tapping the photo must open only the viewer: the address is still that of the list, not of
    // the notice.
    expect(page.url()).toMatch(/classnotice\/index/)
  },
)
