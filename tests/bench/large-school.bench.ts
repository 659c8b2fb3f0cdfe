import type { Browser, Page } from 'playwright-core'
import { SchoolService } from '../../service/core/service.ts'
import { seedSchool } from '../../service/school.ts'
import { PASSWORD } from '../../service/seed/index.ts'
import { grow, LARGE, type Size } from '../../service/seed/large.ts'
import { phonePage } from '../browser.ts'
import { comeBackAs } from './app.ts'
import { onBuiltApp } from './built.ts'
import { median, type Figure } from './figure.ts'
import { plainPage } from './plain-page.ts'

const ROUNDS = 3
const SLOWDOWN = 4
/** In ms: the time after a tap by which everything it started has finished. */
const REST = 3000
/** In ms: the same after a sign-in, which also loads the address book. */
const REST_AFTER_SIGN_IN = 8000
const CLASS_SIZE = 48
/** The demo school with just enough conversations to fill the screen: a longer list may not cost more. */
const SMALL: Size = { classes: 0, pupils: 0, staff: 80, conversations: 20, messages: 100, leaves: 0 }

interface Place {
  service: SchoolService
  browser: Browser
  address: string
}

/** Times are in ms, the others are numbers of requests. */
interface Costs {
  signIn: number
  contacts: number
  conversations: number
  addressBooks: number
  approvals: number
}

/** How long the head of a school waits if it is as large as the largest one in a town, compared with the demo school. */
export default function largeSchool(): Promise<Figure[]> {
  const [small, large] = [SMALL, LARGE].map((size) => new SchoolService(grow(seedSchool(), size)))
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

/** Measures both schools in turns, so that a busy machine slows both equally. */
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
  /**
   * A number of requests in the large school. It has a fixed budget, as it must not grow with the number of rows or
   * changes.
   */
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

async function costsOf(place: Place): Promise<Costs> {
  return { ...(await timesOf(place)), ...(await requestsOf(place)) }
}

async function timesOf({
  browser,
  address,
}: Place): Promise<Pick<Costs, 'signIn' | 'contacts' | 'conversations'>> {
  const page = await plainPage(browser)
  await page.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await page.open(`${address}#/pages/login/login`, watchBlocks)
  const signIn = await page.run(signInAsHead, PASSWORD, REST_AFTER_SIGN_IN)
  const contacts = await page.run(openContacts)
  const conversations = await page.run(openConversations, REST)
  await page.close()
  return { signIn, contacts, conversations }
}

async function requestsOf(place: Place): Promise<Pick<Costs, 'addressBooks' | 'approvals'>> {
  const { service, browser, address } = place
  const page = await phonePage(browser)
  await comeBackAs(page, address, 'admin')
  // Only counts from here on, without the requests of the start.
  await countRequests(page, 'Chat/getMsgList', async () => {
    await Promise.all([page.waitForRequest(/getMsgList/), page.goto(address)])
  })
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
  return { addressBooks, approvals }
}

/** Helpers in the page, added by `watchBlocks`. */
declare const phone: {
  /** Waits until `look` finds something, and returns it. */
  find<T>(look: () => T | null | undefined): Promise<T>
  button(name: RegExp): HTMLElement | undefined
  /**
   * The longest time in ms that the page was blocked, from `act` until `rest` ms later. The browser only reports blocks
   * from 50 ms on.
   */
  longestBlock(act: () => void, rest: number): Promise<number>
}

/** Runs in the page, before the app: adds `phone`. */
function watchBlocks() {
  const blocks: number[] = []
  new PerformanceObserver((list) =>
    blocks.push(...list.getEntries().map(({ duration }) => duration)),
  ).observe({ type: 'longtask' })
  const helpers: typeof phone = {
    async find(look) {
      for (;;) {
        const found = look()
        if (found) return found
        await new Promise((resolve) => setTimeout(resolve, 50))
      }
    },
    button: (name) =>
      [...document.querySelectorAll<HTMLElement>('button, [role=tab]')].find((button) =>
        name.test(button.ariaLabel || button.innerText.trim()),
      ),
    async longestBlock(act, rest) {
      blocks.length = 0
      act()
      await new Promise((resolve) => setTimeout(resolve, rest))
      return Math.max(50, ...blocks)
    },
  }
  Object.assign(window, { phone: helpers })
}

/** Runs in the page. Returns the longest block during a sign-in as the head. */
async function signInAsHead(password: string, rest: number): Promise<number> {
  const [account, secret] = await phone.find(() => {
    const fields = document.querySelectorAll<HTMLInputElement>('input:not([type=checkbox])')
    return fields.length > 1 ? fields : undefined
  })
  const type = (field: HTMLInputElement, text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  type(account, 'admin')
  type(secret, password)
  phone.button(/我已阅读并同意/)?.click()
  return phone.longestBlock(() => phone.button(/^登录$/)?.click(), rest)
}

/** Runs in the page. Returns the longest block while the conversations open. */
function openConversations(rest: number): Promise<number> {
  return phone.longestBlock(() => phone.button(/^消息/)?.click(), rest)
}

/** Runs in the page. Returns the time from the tap until the classes are drawn. */
async function openContacts(): Promise<number> {
  const start = performance.now()
  phone.button(/^通讯录/)?.click()
  while (!document.querySelector('[aria-label^="进入"]'))
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - start
}

/** Counts the requests for an operation from `act` on, until no more follow. */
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
  // A burst of changes leads to one more request after the last one.
  last = Math.max(last, Date.now())
  while (!(Date.now() - last > REST)) await page.waitForTimeout(100)
  page.off('request', add)
  return count
}
