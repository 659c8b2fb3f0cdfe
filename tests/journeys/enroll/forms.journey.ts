import { expect } from 'vitest'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'

const FORM = '/pages_tool/enroll/add'
const IDCARD = '34050320140509008X'
const OTHER_IDCARD = '34050320140509016X'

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
    files: {
      path: '/Unit.Enroll/add',
      records: (school) => school.enroll.applications,
      dealt: { status: 3 },
      needsData: true,
    },
  },
])

editorJourneys([{ name: 'an application', account: 'teacher', address: `${FORM}?id=3`, button: '报名' }])

journey(
  'an ID number is never stored on the phone, and can be corrected after a lost answer',
  async (scene) => {
    const { phone, school } = scene
    await comeBackAs(phone, 'teacher', FORM)
    await phone.type('请输入身份证', IDCARD)
    await fill(phone)
    await phone.page.waitForFunction((text) => JSON.stringify(localStorage).includes(text), TYPED)
    await loseReply(phone, '/Unit.Enroll/add')
    await phone.tap('报名')
    await phone.sees('请检查网络是否正常')
    expect(await phone.page.evaluate(() => JSON.stringify(localStorage))).not.toContain(IDCARD)
    await phone.type('请输入身份证', OTHER_IDCARD)
    await phone.page.reload()
    await phone.sees('已恢复上次未提交的内容，请重新填写身份证')
    await phone.type('请输入身份证', OTHER_IDCARD)
    await phone.tap('报名')
    await phone.tap('改成现在的内容')
    await phone.sees('修改成功')
    const filed = school.school.enroll.applications.filter(({ name }) => name === '程小满')
    expect(filed.map(({ idcard }) => idcard)).toEqual([OTHER_IDCARD])
  },
)
