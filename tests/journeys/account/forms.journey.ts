import { expect } from 'vitest'
import { formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'

/** Chooses what the form can't find out about a browser. */
async function choose(phone: Phone) {
  for (const [field, name] of [
    ['操作系统', 'Windows'],
    ['软件类型', 'Web网页端'],
  ]) {
    await phone.page.getByRole('combobox', { name: field }).click()
    await phone.page.getByRole('option', { name }).click()
  }
}

formJourneys([
  {
    name: 'a problem report',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_mine/bug/add',
    async fill(phone) {
      await phone.type('请输入反馈的问题', TYPED)
      await choose(phone)
    },
    files: {
      path: '/Soft.Bug/add',
      records: (school) => school.support.bugs,
      dealt: { status: 3 },
      needsData: true,
    },
  },
  {
    name: 'a complaint',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_mine/kefu/add?flag=1',
    fill: (phone) => phone.type('请描述您要投诉的内容', TYPED),
    files: { path: '/Soft.Kefu/add', records: (school) => school.support.messages, needsData: true },
  },
])

journey('the same words about two lessons are two reports, also on a bad line', async ({ phone, school }) => {
  const report = async (lesson: string) => {
    await comeBackAs(phone, 'teacher', `/pages_mine/kefu/add?flag=2&category=lesson&whereinfo=${lesson}`)
    await phone.type('请描述您要举报的内容', TYPED)
    await phone.tap('提交')
  }
  await report('1')
  await phone.sees('提交成功')
  phone.expectTrouble(/Kefu\/add/)
  await phone.page.route(/Kefu\/add/, (route) => route.abort(), { times: 1 })
  await report('2')
  await phone.sees('请检查网络是否正常')
  await phone.tap('提交')
  await phone.sees('提交成功')
  const reports = school.school.support.messages.filter(({ content }) => content === TYPED)
  expect(reports.map(({ whereinfo }) => whereinfo)).toEqual(['2', '1'])
})

journey(
  'the same words about two programs are two reports, also on a bad line',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'teacher', '/pages_mine/bug/add')
    const report = async (program: string) => {
      await phone.type('请输入软件名称', program)
      await phone.type('请输入反馈的问题', TYPED)
      await choose(phone)
      await phone.tap('提交')
    }
    await report('Torvane')
    await phone.sees('反馈成功')
    await phone.page.getByRole('tab', { name: '主页' }).waitFor()
    await phone.open('/pages_mine/bug/add')
    phone.expectTrouble(/Bug\/add/)
    await phone.page.route(/Bug\/add/, (route) => route.abort(), { times: 1 })
    await report('Pellaby')
    await phone.sees('请检查网络是否正常')
    await phone.tap('提交')
    await phone.sees('反馈成功')
    const reports = school.school.support.bugs.filter(({ note }) => note === TYPED)
    expect(reports.map(({ softname }) => softname)).toEqual(['Pellaby', 'Torvane'])
  },
)

journey('a report is corrected after a lost answer, though the service sends no data', async (scene) => {
  const { phone, school } = scene
  await comeBackAs(phone, 'teacher', '/pages_mine/bug/add')
  await phone.type('请输入反馈的问题', TYPED)
  await choose(phone)
  await loseReply(phone, '/Soft.Bug/add')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.type('请输入反馈的问题', `${TYPED}。`)
  school.answer('POST /Soft.Bug/update', { body: { status: 200, msg: '操作完成' } })
  await phone.tap('提交')
  await phone.tap('改成现在的内容')
  await phone.sees('反馈成功')
})
