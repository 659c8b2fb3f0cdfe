/*
 * Makes trouble while a member is filling in a form and checks that the typed text outlasts it.
 * The table drives one journey for each form: the service refuses once, then the same text has to
 * go out again without being typed. The last journey takes the session away in the middle of a
 * report. Both kinds bring the trouble about on the service's side, through `school`, and must do
 * so before the tap that submits.
 */
import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'

/** Forms in dialogs and panels. */
const FORMS = [
  {
    name: 'an appeal',
    account: 'office',
    route: '/pages_index/lesson/mine',
    operation: 'POST /Course.Lecturer/appeal',
    open: appeal,
    reopen: appeal,
    buttons: ['确定', '确定'],
  },
  {
    name: 'an item of an evaluation',
    account: 'bureau',
    route: '/pages/workbench/workbench',
    operation: 'POST /Electronic.Evaluate/update',
    open: async (phone: Phone) => {
      for (const name of ['教学管理', '青禾实验学校', '作业管理']) await phone.tap(name)
      await editItem(phone)
    },
    // The panel stays open.
    reopen: () => {},
    buttons: ['提交', '修改'],
  },
]
const TEXT = '重新核对过了'

function appeal(phone: Phone) {
  return phone.tap('因多次上传重复视频被禁闭')
}

async function editItem(phone: Phone) {
  await phone.tap('学情分析的更多操作')
  await phone.tap('修改')
}

for (const { name, account, route, operation, open, reopen, buttons } of FORMS)
  journey(`${name} that was refused needs no typing again`, async ({ phone, school }) => {
    await comeBackAs(phone, account, route)
    await open(phone)
    // A locator is looked up anew at each use, so after a reopening it finds the field of the new
    // dialog.
    const field = phone.page.locator('[role=dialog], [role=alertdialog]').locator('input, textarea').first()
    await field.fill(TEXT)
    // The refusal is good for one request, so the second attempt meets the ordinary service.
    school.answer(operation, { body: { status: 400, msg: '请稍后再试' }, times: 1 })
    await phone.tap(buttons[0])
    await phone.sees('请稍后再试')
    await reopen(phone)
    await vi.waitUntil(async () => (await field.inputValue()) === TEXT, PATIENCE)
    // Listening starts before the tap, or a quick request would be missed. Matching on the text
    // shows that it went out again.
    const sent = phone.page.waitForRequest((request) => !!request.postData()?.includes(TEXT))
    await phone.tap(buttons[1])
    await sent
    await field.waitFor({ state: 'detached' })
  })

journey('a report written while the password changed elsewhere waits for a new sign-in', async (scene) => {
  const { phone, school } = scene
  const { passwords, sessions } = school.school
  const { uniquecode } = named(school.school, 'teacher')
  const place = phone.page.getByPlaceholder('请输入报修地点')
  await signIn(phone, 'teacher')
  await phone.open('/pages_work/repair/add')
  await place.fill('实验楼201')
  await phone.type('内容', TEXT)

  passwords.set(uniquecode, 'another')
  sessions.clear()
  await phone.tap('提交')
  await phone.page.getByPlaceholder('请输入密码').waitFor()
  // The changed password has to go before the sign-in, which types PASSWORD and not 'another'.
  passwords.delete(uniquecode)
  await phone.type('请输入密码', PASSWORD)
  await phone.tap('登录')
  expect(await place.inputValue()).toBe('实验楼201')
})
