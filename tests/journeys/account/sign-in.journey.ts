import { expect, vi } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { bringPlugin } from '../plugin.ts'
import { isOnTab } from '../steps.ts'

const SIGN_IN = '/pages/login/login'
const HOME = '主页'
/** In ms. The app ignores a second tap on the sign-in button that comes sooner, as an accidental one. */
const MOMENT = 600
const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148'

async function signIn(phone: Phone, account: string, password = PASSWORD) {
  await phone.type('账号或手机号', account)
  await phone.type('请输入密码', password)
  await submit(phone)
}

async function submit(phone: Phone) {
  await phone.outlast(MOMENT)
  await phone.tap('登录')
}

async function isHome(phone: Phone) {
  await isOnTab(phone, HOME)
}

/** The name of the person who is signed in, by the app's storage. */
function person(phone: Phone): Promise<string | undefined> {
  return phone.page.evaluate(() => JSON.parse(localStorage['lifeData.vuex_user'] ?? '{}').userInfo?.name)
}

journey('a first sign-in', async ({ phone }) => {
  const requests: string[] = []
  phone.page.on('request', (request) => requests.push(request.url()))
  const signIns = () => requests.filter((url) => url.includes('/pwdLogin')).length
  await phone.open(SIGN_IN)
  await signIn(phone, 'teacher', 'wrong')
  await phone.sees('请先阅读服务,勾选同意！')
  expect(signIns()).toBe(0)

  await phone.tap('我已阅读并同意')
  await submit(phone)
  await phone.sees('密码不正确')
  expect(await phone.page.getByPlaceholder('账号或手机号').inputValue()).toBe('teacher')

  await phone.type('请输入密码', PASSWORD)
  await phone.outlast(MOMENT)
  await phone.page.keyboard.press('Enter')
  await isHome(phone)
  expect([signIns(), await person(phone)]).toEqual([2, '林晓琳'])
})

journey('who signs out is still signed out after a reload, and finds the own name', async ({ phone }) => {
  await phone.open(SIGN_IN)
  await phone.tap('我已阅读并同意')
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const isSent = phone.page.waitForRequest(/pwdLogin/)
  await phone.page.route('**/pwdLogin*', (route) => released.then(() => route.continue()), { times: 1 })
  await signIn(phone, 'teacher')
  await isSent
  await phone.back()
  await isHome(phone)
  await phone.open(SIGN_IN)
  await signIn(phone, 'office')
  await isHome(phone)
  // The late reply to the first attempt must not replace the member.
  const lateReply = phone.page.waitForResponse(/pwdLogin/)
  release()
  await lateReply
  await phone.open('/pages_mine/selfMessage')
  await phone.tap('退出当前账号')
  await phone.tap('确定')
  await isHome(phone)
  await phone.page.reload()
  await isHome(phone)
  expect(await person(phone)).toBeUndefined()
  await phone.open(SIGN_IN)
  await vi.waitFor(
    async () => expect(await phone.page.getByPlaceholder('账号或手机号').inputValue()).toBe('office'),
    PATIENCE,
  )
})

journey('a guest looks around without an account', async ({ phone }) => {
  await phone.open(SIGN_IN)
  await phone.tap('游客登录')
  await isHome(phone)
  expect(await person(phone)).toBe('游客')
})

journey('a guest sign-in that takes long doesn’t replace who has signed in since', async ({ phone }) => {
  await phone.open(SIGN_IN)
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await phone.page.route('**/pwdLogin*', (route) => released.then(() => route.continue()), { times: 1 })
  const guest = phone.page.waitForRequest(/pwdLogin/)
  await phone.tap('游客登录')
  const request = await guest
  await phone.back()
  await isHome(phone)
  await phone.open(SIGN_IN)
  await phone.tap('我已阅读并同意')
  await signIn(phone, 'teacher')
  await isHome(phone)
  const lateReply = phone.page.waitForResponse((response) => response.request() === request)
  release()
  await lateReply
  // Opens another page, so that the app has dealt with the reply.
  await phone.tap('我的')
  await phone.sees('林晓琳')
  expect(await person(phone)).toBe('林晓琳')
})

journey('the bureau’s people have a portal of their own', async ({ phone }) => {
  await phone.open(SIGN_IN)
  await phone.tap('我已阅读并同意')
  await signIn(phone, 'bureau')
  await phone.sees('账号不存在')
  await phone.tap('教体版')
  await phone.sees('（教体版）')
  await submit(phone)
  await isHome(phone)
  expect(await person(phone)).toBe('顾景行')
})

journey('a number that two people share, and a parent who has an app of their own', async ({ phone }) => {
  await phone.open(SIGN_IN)
  await phone.tap('我已阅读并同意')
  await signIn(phone, '13800009999')
  await phone.sees('手机号有多个账号，可在手机号前加拼音首字母再登录')
  await phone.sees(/^手机登录提示多账号/)
  await signIn(phone, 'parent')
  await phone.sees('请跳转应用商店安装Dorrimel登录')
  await phone.tap('取消')
  await phone.sees('调整提醒：')
  expect(await person(phone)).toBeUndefined()
  await phone.tap('使用其他账号登录')
  await signIn(phone, 'teacher')
  await isHome(phone)
})

journey(
  'a parent and a teacher are signed in side by side, each in their edition',
  async ({ phone, school, anotherPhone }) => {
    const parent = await anotherPhone({ edition: 'parents' })
    await parent.open(SIGN_IN)
    await parent.tap('我已阅读并同意')
    await signIn(parent, 'parent')
    await isHome(parent)
    await comeBackAs(phone, 'teacher', '')
    await isHome(phone)
    const atSchool = [...school.school.sessions.values()].map(({ member }) => member.name)
    expect(atSchool).toEqual(['陆嘉树', '林晓琳'])
    expect([await person(parent), await person(phone)]).toEqual(atSchool)
  },
)

journey('the messaging platform knows who it is', async ({ phone }) => {
  await bringPlugin(phone, 'CapacitorWechat', {
    isInstalled: { installed: true },
    auth: { code: 'test-weixin' },
  })
  await phone.open(SIGN_IN)
  await phone.tap('微信账号登录')
  await phone.sees('请先阅读服务,勾选同意！')
  await phone.tap('我已阅读并同意')
  await phone.tap('微信账号登录')
  await isHome(phone)
  expect(await person(phone)).toBe('林晓琳')
})

journey('an iPhone knows who it is, and the chosen portal is kept before', async ({ phone, school }) => {
  await bringPlugin(phone, 'SignInWithApple', { authorize: { response: { user: 'test-apple' } } })
  await phone.page.addInitScript((userAgent) => {
    Object.defineProperty(navigator, 'userAgent', { value: userAgent })
  }, IPHONE)
  const refusal = { status: 400, msg: '该苹果账号未绑定账号' }
  school.answer('GET /Unit.Member/appleLogin', { body: refusal, times: 1 })
  await phone.open(SIGN_IN)
  await phone.tap('教体版')
  await phone.tap('我已阅读并同意')
  await phone.tap('Apple账号登录')
  await phone.sees('未绑定苹果，需要登录后在我的->头像->绑定苹果账号')
  expect(await phone.page.evaluate(() => JSON.parse(localStorage['lifeData.vuex_user']).port)).toBe('bureau')
  await phone.tap('Apple账号登录')
  await isHome(phone)
  expect(await person(phone)).toBe('林晓琳')
})

journey('a dead spot loses nothing that was typed', async ({ phone, school }) => {
  // The format in which phones copy numbers from their contacts.
  const mobile = named(school.school, 'leader').mobile.replace(/^(...)(....)/, '+86 $1 $2 ')
  await phone.open(SIGN_IN)
  await phone.tap('我已阅读并同意')
  school.answer('GET /Unit.Member/pwdLogin', { httpStatus: 503, body: '', times: 1 })
  phone.expectTrouble(/503/)
  await signIn(phone, mobile)
  await phone.sees('登录未成功')
  await submit(phone)
  await isHome(phone)
  expect(await person(phone)).toBe('周志明')
})

journey(
  'on a slow network one may look elsewhere, and is home on the way back',
  async ({ phone, school }) => {
    await phone.open(SIGN_IN)
    await phone.tap('我已阅读并同意')
    school.delay = 1500
    await signIn(phone, 'teacher')
    await phone.tap('忘记密码')
    await phone.page.getByRole('heading', { name: '重置密码' }).first().waitFor()
    await vi.waitFor(async () => expect(await person(phone)).toBe('林晓琳'), PATIENCE)
    await phone.page.goBack()
    await isHome(phone)
  },
)
