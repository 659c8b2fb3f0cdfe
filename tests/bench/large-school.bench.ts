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
/** In ms: what a tap sets off is over by then. */
const REST = 3000
/** The same for a sign-in, after which the address book comes with the greeting. */
const REST_AFTER_SIGN_IN = 8000
const CLASS_SIZE = 48
/** The demo school with a screen full of conversations: a longer list may cost no more than that. */
const SMALL: Size = { classes: 0, pupils: 0, staff: 80, conversations: 20, messages: 100, leaves: 0 }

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
  // Those of the start don't count.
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

/** The page's, which `watchBlocks` adds. */
declare const phone: {
  /** Waits until something is there. */
  find<T>(look: () => T | null | undefined): Promise<T>
  button(name: RegExp): HTMLElement | undefined
  /** In ms, from the tap until long after it; the browser reports no block below 50. */
  longestBlock(act: () => void, rest: number): Promise<number>
}

/** Runs in the page. */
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

/** Runs in the page. */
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

/** Runs in the page. */
function openConversations(rest: number): Promise<number> {
  return phone.longestBlock(() => phone.button(/^消息/)?.click(), rest)
}

/** Runs in the page: the time from the tap until the classes are drawn. */
async function openContacts(): Promise<number> {
  const start = performance.now()
  phone.button(/^通讯录/)?.click()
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
