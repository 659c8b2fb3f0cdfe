import { expect } from 'vitest'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

const FORM = '/pages_tool/enroll/add'
const IDCARD = '34050320140509008X'

async function fill(phone: Phone) {
  await phone.type('请输入真实姓名', '程小满')
  await phone.type('请输入手机号', '13912345678')
  await phone.tap('请选择年级')
  await phone.tap('七年级')
  await phone.type('详细地址不用再输入省市县', TYPED)
}

formJourneys([
  {
    name: 'an application',
    account: 'teacher',
    other: 'colleague',
    address: FORM,
    fill,
    async send(phone) {
      await phone.type('请输入身份证', IDCARD)
      await phone.tap('报名')
    },
    files: { path: '/Unit.Enroll/add', records: (school) => school.enroll.applications },
  },
])

editorJourneys([{ name: 'an application', account: 'teacher', address: `${FORM}?id=3`, button: '报名' }])

journey('an applicant’s ID number is not stored on the phone', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', FORM)
  await phone.type('请输入身份证', IDCARD)
  await fill(phone)
  await phone.page.waitForFunction((text) => JSON.stringify(localStorage).includes(text), TYPED)
  expect(await phone.page.evaluate(() => JSON.stringify(localStorage))).not.toContain(IDCARD)
})
