import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'

galleryJourney('a form says what is missing, takes it, and is sent whole', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=inputs')
  await phone.tap('提交')
  for (const fault of ['姓名不能为空', '手机号不能为空', '未选择年级']) await phone.sees(fault)

  await phone.type('姓名', '陆嘉树 ')
  const mobile = page.getByLabel('手机号')
  await mobile.focus()
  await mobile.evaluate((field) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text', '138 0000-1234')
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await page.getByRole('radiogroup', { name: '学期' }).waitFor()
  await phone.tap('请选择年级')
  await phone.tap('三年级')

  await phone.tap('请选择班级')
  for (const name of ['1班', '2班', '3班']) await phone.tap(name)
  const boxOf = (selector: string) => page.locator(selector).boundingBox()
  // The field has become a line higher, and the list has moved down.
  const [box, list] = await Promise.all([
    boxOf('[role=combobox][aria-expanded=true]'),
    boxOf('[role=listbox]'),
  ])
  expect(list!.y).toBeGreaterThan(box!.y + box!.height)
  await page.goBack()
  await page.locator('[role=listbox]').waitFor({ state: 'detached' })

  await phone.tap('提交')
  await phone.sees(/"name":"陆嘉树","mobile":"13800001234","grade":"3","classes":"1,2,3"/)
})
