import { expect } from 'vitest'
import { formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'

formJourneys([
  {
    name: 'a new group',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_index/message/group',
    async fill(phone) {
      await phone.tap('许文博')
      await phone.type('请输入群名称', TYPED)
    },
    send: (phone) => phone.tap('完成(1)'),
    files: { path: '/Chat/chatGroupAdd', records: (school) => school.groups },
  },
])

journey('a second group of the same name, for fewer people, is one of its own', async ({ phone, school }) => {
  const found = async (...people: string[]) => {
    await comeBackAs(phone, 'teacher', '/pages_index/message/group')
    for (const name of people) await phone.tap(name)
    await phone.type('请输入群名称', TYPED)
    await phone.tap(`完成(${people.length})`)
  }
  await found('许文博', '周志明')
  await phone.sees('创建成功')
  phone.expectTrouble(/chatGroupAdd/)
  await phone.page.route(/chatGroupAdd/, (route) => route.abort(), { times: 1 })
  await found('许文博')
  await phone.sees('请检查网络是否正常')
  await phone.tap('完成(1)')
  await phone.sees('创建成功')
  expect(school.school.groups.filter(({ username }) => username === TYPED)).toHaveLength(2)
})
