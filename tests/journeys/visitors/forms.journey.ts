import { expect } from 'vitest'
import { GATE_CODES } from '../../../service/visitors/seed.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import { card, chooseInMenu } from '../steps.ts'
import { uploadPhoto } from './cards.ts'

const HOST = '13800001001'

formJourneys([
  {
    name: 'a letter to the school',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_work/mailbox/letters',
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await phone.type('内容', '天冷了\n\n希望加个保温桶')
    },
    files: {
      path: '/Electronic.Suggest/add',
      records: (school) => school.mailbox.letters,
      dealt: { receipt: '已加保温桶', satisfaction: 5 },
    },
  },
  {
    name: 'a visit',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_work/visitor/add',
    async fill(phone) {
      await phone.type('请输入被访人手机号', HOST)
      await phone.tap('事由')
      await phone.tap('拜访')
      await phone.type('左侧选择来访事由', `${TYPED}\n`)
      await uploadPhoto(phone)
    },
    files: {
      path: '/Electronic.Visit/add',
      records: (school) => school.visitors.visits,
      dealt: { status: 2 },
      needsData: true,
    },
  },
])

editorJourneys([
  {
    name: 'a visit',
    account: 'teacher',
    address: '/pages_work/visitor/add?id=3',
    button: '提交',
  },
])

journey(
  'a visit keeps what its visitor has changed on two phones',
  async ({ phone, anotherPhone, school }) => {
    const visit = school.school.visitors.visits.find(({ visittext }) => visittext === '商谈家委会工作')!
    const second = await anotherPhone()
    for (const one of [phone, second]) {
      await comeBackAs(one, 'parent', '/pages_work/visitor/appoint')
      await chooseInMenu(one, visit.visittext, '修改')
    }
    await second.type('请填写来访人数', '5')
    await second.tap('提交')
    await second.sees('修改成功')
    await phone.type('左侧选择来访事由', TYPED)
    await phone.tap('提交')
    await phone.sees('修改成功')
    expect(visit).toMatchObject({ number: 5, visittext: TYPED })
  },
)

journey('a visit to the bureau for which nothing is typed is registered once', async ({ phone, school }) => {
  const { visits } = school.school.visitors
  const before = visits.length
  await comeBackAs(phone, 'office', `/pages_work/visitor/add?uniquecode=${GATE_CODES.bureau}`)
  await phone.sees('上级教体局来访信息可以不填')
  await loseReply(phone, '/Electronic.Visit/add')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.tap('提交')
  await phone.sees('已经提交成功')
  expect(visits).toHaveLength(before + 1)
})

journey('a letter corrected after a lost answer is in the list', async ({ phone, school }) => {
  await comeBackAs(phone, 'parent', '/pages_work/mailbox/mailbox')
  await phone.tap('写信')
  await phone.type('请输入标题', '饮水机')
  await phone.type('内容', TYPED)
  await loseReply(phone, '/Electronic.Suggest/add')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.type('请输入标题', '饮水机坏了')
  await phone.tap('提交')
  await phone.tap('改成现在的内容')
  await card(phone, '饮水机坏了').waitFor()
  expect(school.school.mailbox.letters.filter(({ title }) => title.startsWith('饮水机'))).toHaveLength(1)
})
