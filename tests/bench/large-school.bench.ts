import type { Browser, Page } from 'playwright-core'
import { SchoolService } from '../../service/core/service.ts'
import { seedSchool } from '../../service/school.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import { grow, LARGE } from '../../service/seed/large.ts'
import { phonePage } from '../browser.ts'
import { onBuiltApp } from './built.ts'
import { median, type Figure } from './figure.ts'

const ROUNDS = 3
const SLOWDOWN = 4
/** In ms: what a tap sets off is over by then. */
const REST = 3000
const CLASS_SIZE = 48

interface Place {
  service: SchoolService
  browser: Browser
  address: string
}

/** Times in ms; the others are numbers of requests. */
interface Costs {
  signIn: number
  contacts: number
  conversations: number
  addressBooks: number
  approvals: number
}

/** What the head of the demo school waits for when it is as large as a town's largest one. */
export default function largeSchool(): Promise<Figure[]> {
  const [small, large] = [new SchoolService(), new SchoolService(grow(seedSchool(), LARGE))]
  return onBuiltApp(
    (browser, smallAddress) =>
      onBuiltApp(
        (_, largeAddress) =>
          compare(
            { service: small, browser, address: smallAddress },
            { service: large, browser, address: largeAddress },
          ),
        large,
      ),
    small,
  )
}

/** The two schools take turns, so that a busy machine slows both alike. */
async function compare(small: Place, large: Place): Promise<Figure[]> {
  const rounds: { small: Costs; large: Costs }[] = []
  for (let round = 0; round < ROUNDS; round += 1)
    rounds.push({ small: await costsOf(small), large: await costsOf(large) })
  const figure = (name: keyof Costs, what: string, budget: number): Figure => ({
    what: `${what}: a school of 12,000 people against the demo school`,
    value: median(rounds.map(({ small, large }) => large[name] / small[name])),
    unit: 'times',
    budget,
  })
  /** A number that must not grow with the changes or the rows; the demo school's would hide that. */
  const requests = (name: keyof Costs, what: string, budget: number): Figure => ({
    what: `${what}, in a school of 12,000 people`,
    value: median(rounds.map(({ large }) => large[name])),
    unit: 'requests',
    budget,
  })
  return [
    figure('signIn', 'The longest block while the head signs in', 2),
    figure('contacts', 'Opening the contacts', 2),
    figure('conversations', 'The longest block while the conversations open', 2),
    requests('addressBooks', 'Address books fetched while a class of 48 is imported', 2),
    requests('approvals', 'Approvals with 400 leaves waiting', 4),
  ]
}

async function costsOf({ service, browser, address }: Place): Promise<Costs> {
  const page = await phonePage(browser)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await page.addInitScript(watchBlocks)
  const signIn = await signInAsHead(page, address)
  const contacts = await page.evaluate(openContacts)
  const conversations = await longestBlock(page, () => page.getByRole('button', { name: /^消息/ }).click())
  await session.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  const addressBooks = await countRequests(page, 'Chat/getMsgList', async () => {
    const head = service.school.members.find(({ nick }) => nick === 'admin')!
    for (let pupil = 0; pupil < CLASS_SIZE; pupil += 1) {
      service.live.tell([head.uniquecode], 'cmdMessage', 'contact')
      await page.waitForTimeout(50)
    }
  })
  const approvals = await countRequests(page, 'Leave/index', async () => {
    await page.goto('about:blank')
    await page.goto(`${address}#/pages_index/leave/approval`)
  })
  await page.context().close()
  return { signIn, contacts, conversations, addressBooks, approvals }
}

async function signInAsHead(page: Page, address: string): Promise<number> {
  await page.goto(`${address}#/pages/login/login`)
  await page.getByText('我已阅读并同意').click()
  await page.getByPlaceholder('账号或手机号').fill('admin')
  await page.getByPlaceholder('请输入密码').fill(PASSWORD)
  return longestBlock(page, async () => {
    await page.getByRole('button', { name: '登录', exact: true }).click()
    await page.getByRole('tab', { name: '主页', selected: true }).waitFor()
    await page.waitForFunction(() => document.querySelector('[aria-label="常用功能"] button'))
  })
}

/** The page's, which `watchBlocks` fills. */
declare const blocks: number[]

/** Runs in the page. */
function watchBlocks() {
  const blocks: number[] = []
  Object.assign(window, { blocks })
  new PerformanceObserver((list) =>
    blocks.push(...list.getEntries().map(({ duration }) => duration)),
  ).observe({
    type: 'longtask',
  })
}

/** In ms; the browser reports none below 50. */
async function longestBlock(page: Page, act: () => Promise<void>): Promise<number> {
  await page.evaluate(() => blocks.splice(0))
  await act()
  await page.waitForTimeout(REST)
  return page.evaluate(() => Math.max(50, ...blocks))
}

/** Runs in the page: the time from the tap until the classes are drawn. */
async function openContacts(): Promise<number> {
  const tab = [...document.querySelectorAll<HTMLElement>('[role=tab]')].find((tab) =>
    /通讯录/.test(tab.innerText),
  )
  const start = performance.now()
  tab?.click()
  while (!document.querySelector('[aria-label^="进入"]'))
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - start
}

/** From the first one until no more follow. */
async function countRequests(page: Page, operation: string, act: () => Promise<void>): Promise<number> {
  let count = 0
  let last = Infinity
  const add = (request: { url(): string }) => {
    if (!request.url().includes(operation)) return
    count += 1
    last = Date.now()
  }
  page.on('request', add)
  await act()
  // A burst of changes is followed by one more request.
  last = Math.max(last, Date.now())
  while (!(Date.now() - last > REST)) await page.waitForTimeout(100)
  page.off('request', add)
  return count
}
