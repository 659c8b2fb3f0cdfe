import { expect } from 'vitest'
import { CAMPUS } from '../../../service/clockin/places.ts'
import { classCode, messagesFor, named, type School } from '../../../service/core/index.ts'
import { GATE_CODES } from '../../../service/visitors/seed.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { scan } from '../scanning.ts'
import { Tour } from './tour.ts'

const ACCOUNTS = ['teacher', 'office', 'leader', 'gate', 'admin', 'student', 'parent', 'bureau', 'bureau2']

/** Tiles that don't open for staff without a class, and the message they show instead. */
const NEED_A_CLASS: Record<string, string | undefined> = {
  翻转课堂: '没有班级',
  Keldor训练: '没有班级',
  今日课堂: '没有班级不可设置',
}
const SHUT: Record<string, string[] | undefined> = {
  office: ['翻转课堂', '今日课堂'],
  gate: ['翻转课堂', 'Keldor训练', '今日课堂'],
  admin: ['翻转课堂'],
}
const SOME_CLASS = 18

async function followTiles(tour: Tour, account: string, selector: string) {
  let tiles = tour.top.locator(selector)
  for (const name of SHUT[account] ?? []) {
    const tile = tiles.filter({ hasText: name })
    if (!(await tile.count())) continue
    await tile.click()
    await tour.phone.sees(NEED_A_CLASS[name]!)
    tiles = tiles.filter({ hasNotText: name })
  }
  await tiles.first().waitFor()
  await tour.followAll(tiles)
}

async function home(tour: Tour, account: string) {
  await followTiles(tour, account, 'nav button')
  await tour.followAll(tour.top.locator('li:first-child > button, header > button'))
}

/** Opens one message for each page that the messages of this account lead to. */
async function messages(tour: Tour, account: string, school: School) {
  const { phone, top } = tour
  const member = named(school, account)
  const linked = messagesFor(school, member).filter(({ url }) => url)
  const chosen = linked.filter((one) => one === linked.find(({ url }) => url === one.url))
  const readAll = async () => {
    for (const { title, content, reader } of chosen) {
      await phone.tap(reader.includes(member.uniquecode) ? '已处理' : '待处理')
      await tour.walker.settle()
      const card = top.getByRole('article').filter({ hasText: content })
      // Scrolls until the message appears, as the document only contains the rows near the screen.
      for (let turns = 0; turns < linked.length && !(await card.count()); turns++) {
        await top.getByRole('article').last().scrollIntoViewIfNeeded()
        await tour.walker.settle()
      }
      await tour.follow(title, () => card.getByText('查看详情').click())
    }
  }
  await tour.follow('消息通知', () => phone.tap('消息通知'), readAll)
}

async function codes(tour: Tour) {
  const texts = {
    来访码: `act=visitor&code=${GATE_CODES.school}`,
    班级码: `act=add&code=${classCode(SOME_CLASS)}`,
    投送码: 'airDrop+terminal',
  }
  for (const [name, text] of Object.entries(texts)) await tour.follow(name, () => scan(tour.phone, text))
}

async function workbench(tour: Tour, account: string) {
  const { phone, top } = tour
  await phone.tap('工作台')
  await top.locator('.tiles').first().waitFor({ state: 'attached' })
  await tour.walker.settle()
  if (account.startsWith('bureau')) {
    const chooseSchool = () => phone.page.locator('.schools .qor-cell').first().click()
    await tour.followAll(top.locator('[aria-label$=评价] .tiles button'), chooseSchool)
  }
  await followTiles(tour, account, '.qor-card:not([aria-label$=评价]) .tiles button')
  await tour.followAll(top.getByRole('button', { name: /数据$/ }))
  if (!(await top.getByRole('tab', { name: '上级工作' }).count())) return
  await phone.tap('上级工作')
  await followTiles(tour, account, '.tiles button')
}

for (const account of ACCOUNTS) {
  journey(`${account} taps from the home page and the workbench`, async ({ phone, school }) => {
    const { page } = phone
    await page.context().grantPermissions(['geolocation', 'notifications'])
    await page.context().setGeolocation({ longitude: CAMPUS.lng, latitude: CAMPUS.lat })
    await page.emulateMedia({ reducedMotion: 'reduce' })
    const tour = new Tour(phone, account, school)
    await comeBackAs(phone, account, '')
    await phone.sees('消息通知')
    await tour.walker.settle()
    await home(tour, account)
    await messages(tour, account, school.school)
    await codes(tour)
    await workbench(tour, account)
    expect(tour.faults).toEqual([])
  })
}

for (const account of ['teacher', 'student', 'parent', 'bureau']) {
  journey(`${account} taps on the banner and in the other tabs`, async ({ phone, school }) => {
    const { page } = phone
    await page.emulateMedia({ reducedMotion: 'reduce' })
    const tour = new Tour(phone, account, school)
    await comeBackAs(phone, account, '')
    await phone.sees('消息通知')
    await tour.walker.settle()
    const slides = tour.top.locator('.home-banner button')
    if (await slides.count()) await tour.follow('横幅', () => slides.first().dispatchEvent('click'))
    await phone.tap('我的')
    await tour.top.locator('.tiles').first().waitFor()
    await tour.followAll(tour.top.locator('.who, .tiles button'))
    await phone.tap('通讯录')
    const group = tour.top.getByRole('button', { name: /^进入/ }).first()
    await group.waitFor()
    await tour.follow('消息', () => tour.top.getByRole('button', { name: /^消息/ }).click())
    await tour.follow('群聊', () => group.click())
    expect(tour.faults).toEqual([])
  })
}
