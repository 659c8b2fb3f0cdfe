import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import { agree } from './steps.ts'

formJourneys([
  {
    name: 'a fee',
    account: 'teacher',
    other: 'admin',
    address: '/pages_tool/pay/add',
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await phone.type('请输入金额', '12.50')
      await phone.tap('七年级1班')
    },
    files: { path: '/Electronic.Collection/add', records: (school) => school.pay.collections },
  },
])

journey('a refund whose answer got lost is not refused', async ({ phone, school }) => {
  const { pay } = school.school
  const teacher = named(school.school, 'teacher').uniquecode
  const collections = pay.collections.filter(({ memcode }) => memcode === teacher)
  const bill = pay.bills.find(
    ({ collection_id, paycode, order_status }) =>
      order_status === 1004 &&
      paycode.startsWith('par') &&
      collections.some((collection) => collection.collection_id === collection_id),
  )!
  const { id, collection_id, classid } = bill
  await comeBackAs(
    phone,
    'teacher',
    `/pages_tool/pay/refund?id=${id}&collection_id=${collection_id}&classid=${classid}`,
  )
  await phone.type('添加退款说明', TYPED)
  await loseReply(phone, '/Electronic.Pay/refund')
  const lost = phone.page.waitForEvent('requestfailed')
  await phone.tap('确定退款')
  await agree(phone)
  await lost
  expect(bill.refund_remark).toBe(TYPED)
  await phone.page.reload()
  await phone.tap('确定退款')
  await agree(phone)
  await phone.sees('已经提交成功')
})
