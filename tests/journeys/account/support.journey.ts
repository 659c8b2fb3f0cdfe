import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { tapOn, type Phone } from '../phone.ts'
import { filesAreUploaded, picture } from '../steps.ts'

const SCREENSHOT = picture('截图.svg')

const card = ({ page }: Phone, hasText: string) =>
  page.locator('.qor-card', { hasText, has: page.getByText('提交时间') })

/** Attaches a picture, and tries to send the form while it is still uploading. */
async function attachSlowly(phone: Phone) {
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await phone.page.route('**/api/Base/upload*', (route) => released.then(() => route.continue()))
  await phone.tap('上传')
  await phone.pickFile('相册中选择', SCREENSHOT)
  await phone.page.getByRole('button', { name: '删除截图.svg' }).waitFor()
  await phone.tap('提交')
  await phone.sees('等待上传完成')
  release()
  await filesAreUploaded(phone)
}

async function openPictures(phone: Phone, text: string) {
  await tapOn(card(phone, text).getByRole('button', { name: '(查看详情)' }))
  await card(phone, text).locator('img[src*="/uploads/"]').waitFor()
}

journey('a problem is reported with a screenshot, changed and withdrawn', async ({ phone, school }) => {
  const { page } = phone
  await comeBackAs(phone, 'teacher', '/pages_mine/bug/bug')
  await phone.sees('班级大屏')
  await phone.tap('提交问题')
  await phone.type('请输入反馈的问题', '课表打不开')
  for (const [field, name] of [
    ['操作系统', 'Windows'],
    ['软件类型', 'Web网页端'],
  ]) {
    await page.getByRole('combobox', { name: field }).click()
    await page.getByRole('option', { name }).click()
  }
  await attachSlowly(phone)
  await page.getByRole('button', { name: '提交', exact: true }).dblclick({ delay: 100 })
  await phone.sees(/反馈成功|请不要频繁操作/)
  await tapOn(card(phone, '课表打不开').getByRole('button', { name: '修改' }))
  expect(school.school.support.bugs.filter(({ note }) => note.startsWith('课表'))).toMatchObject([
    { os: '0', softtype: '0' },
  ])

  await phone.tap('确定')
  await phone.type('请输入反馈的问题', '周五的课表是空的')
  await phone.tap('修改')
  await phone.sees('修改成功')
  await openPictures(phone, '周五的课表是空的')
  await tapOn(card(phone, '周五的课表是空的').getByRole('button', { name: '撤销' }))
  await phone.tap('确定')
  await phone.sees('已经删除')
  await phone.seesNo('周五的课表是空的')
})

journey(
  'a complaint with a picture waits in the history, and a report names its group',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'teacher', '/pages_mine/kefu/kefu')
    await phone.tap('忘记密码怎么办？')
    await phone.sees('每天最多获取四次')
    await phone.back()
    await phone.tap('投诉')
    await phone.tap('提交')
    await phone.sees('内容不能为空')
    await phone.type('请描述您要投诉的内容', '答复太慢了')
    await attachSlowly(phone)
    await phone.tap('提交')
    await phone.sees('提交成功')
    await phone.seesNo('投诉须知')
    await phone.tap('投诉')
    await phone.tap('投诉历史')
    await card(phone, '答复太慢了').getByText('暂未答复').waitFor()
    await openPictures(phone, '答复太慢了')

    const about = { category: 'chat', whereinfo: 'table|chat_group#id|9001' }
    await phone.open(`/pages_mine/kefu/add?flag=2&${new URLSearchParams(about)}`)
    await phone.tap('请选择举报类型')
    await phone.tap('垃圾广告')
    await phone.tap('关闭')
    await phone.type('请描述您要举报的内容', '群里有广告')
    phone.expectTrouble(/Base\/upload/)
    await phone.page.route('**/api/Base/upload*', (route) => route.abort())
    await phone.tap('上传')
    await phone.pickFile('相册中选择', SCREENSHOT)
    await phone.page.locator('.picker').getByText('上传失败').waitFor()
    await phone.tap('提交')
    await phone.sees('有文件上传失败,请重试或删除')
    await phone.tap('删除截图.svg')
    await phone.tap('确定')
    await phone.tap('提交')
    await phone.seesNo('举报须知')
    expect(school.school.support.messages[0]).toMatchObject({ ...about, flag: 2, type: '1' })
  },
)

journey(
  'settings, a document without access to the app, the binding text and the manual',
  async ({ phone, school }) => {
    const { page } = phone
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write', 'notifications'])
    await comeBackAs(phone, 'teacher', '/pages_mine/setting')
    await phone.tap('铃声')
    await page.waitForFunction(() => localStorage.getItem('lifeData.vuex_setting')?.includes('"ringtone":0'))
    await phone.tap('隐私政策')
    const heading = page.frameLocator('iframe').getByText('未成年人保护')
    expect(await heading.evaluate(() => window.origin)).toBe('null')

    let downloads = 0
    page.on('request', (request) => request.url().includes('manual.docx') && downloads++)
    for (let visit = 0; visit < 2; visit++) {
      await phone.open('/pages_mine/help')
      await page.locator('[role=progressbar][aria-valuenow="100"]').waitFor()
      await phone.back()
      await page.getByRole('tab', { name: '我的', selected: true }).waitFor()
    }
    expect(downloads).toBe(1)

    const office = Object.assign(named(school.school, 'office'), { pushercode: 'UID_7' })
    await comeBackAs(phone, 'office', '/pages_mine/pushercode')
    await phone.tap('(默认已复制,也可点击此处再复制)')
    await phone.sees('内容已复制')
    expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(
      `${office.uniquecode},school,${office.school_id}`,
    )
  },
)
