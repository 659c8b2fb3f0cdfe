import { expect } from 'vitest'
import { formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'

formJourneys([
  {
    name: 'a problem report',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_mine/bug/add',
    async fill(phone) {
      await phone.type('请输入反馈的问题', TYPED)
      for (const [field, name] of [
        ['操作系统', 'Windows'],
        ['软件类型', 'Web网页端'],
      ]) {
        await phone.page.getByRole('combobox', { name: field }).click()
        await phone.page.getByRole('option', { name }).click()
      }
    },
    files: { path: '/Soft.Bug/add', records: (school) => school.support.bugs },
  },
  {
    name: 'a complaint',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_mine/kefu/add?flag=1',
    fill: (phone) => phone.type('请描述您要投诉的内容', TYPED),
    files: { path: '/Soft.Kefu/add', records: (school) => school.support.messages },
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
