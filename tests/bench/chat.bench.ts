/*
 * Opens the same group chat with 100 and then with 10,000 stored messages, and lets 40 more arrive
 * in each. The list comes from an intercepted request, while the new messages are emitted on the
 * app's own event bus inside the page. Comparing the two median times shows whether the cost of a
 * message depends on the length of the chat.
 */
import { PASSWORD } from '../../service/seed/index.ts'
import { onPhone } from './app.ts'
import { median, type Figure } from './figure.ts'
import type { Page } from 'playwright-core'

const SHORT = 100
const LONG = 10_000
const ARRIVALS = 40

/** What a long chat costs: the rows in the document, and the time until one more message is shown. */
export default function chat(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    const query = new URLSearchParams({ nick: 'teacher', pwd: PASSWORD, port: 'school' })
    const { token, data } = await (await fetch(`${address}api/Unit.Member/pwdLogin?${query}`)).json()
    const user = JSON.stringify({ token, userInfo: data, port: 'school', role: 'teach', username: 'teacher' })
    await page.addInitScript((user) => localStorage.setItem('lifeData.vuex_user', user), user)
    const short = await measure(page, address, SHORT)
    const long = await measure(page, address, LONG)
    return [
      { what: 'Rows in the document of a chat of 10,000 messages', value: long.rows, unit: '', budget: 99 },
      { what: 'A new message in a chat of 100', value: short.time, unit: 'ms' },
      { what: '… in a chat of 10,000, against that', value: long.time / short.time, unit: '×', budget: 2 },
    ]
  })
}

/**
 * The number in the text is unique within a chat, so a test can wait for one particular message.
 * Times are a minute apart and rise with `cid`.
 */
const message = (cid: number) => ({
  cid,
  content: `第${cid}条消息`,
  username: '同学',
  timestamp: 1_790_000_000 + cid * 60,
})

async function measure(page: Page, address: string, length: number) {
  const data = Array.from({ length }, (_, at) => ({ ...message(at + 1), send: 'stu1' }))
  // The second call adds another handler for the same pattern. Playwright asks the newest one
  // first, so the long list replaces the short one.
  await page.route('**/Chat/getChatList*', (route) => route.fulfill({ json: { status: 200, data } }))
  // Without this stop, the second `goto` would only change the hash, and the app would keep
  // running with the short chat.
  await page.goto('about:blank')
  await page.goto(`${address}#/pages/contact/index`)
  await page
    .getByLabel(/^进入.*班$/)
    .first()
    .click()
  await page.getByText(`第${length}条消息`).waitFor()
  const times = []
  for (let cid = length + 1; cid <= length + ARRIVALS; cid++)
    times.push(await page.evaluate(arrive, message(cid)))
  return { time: median(times), rows: await page.locator('[role=log] [id^=chat-]').count() }
}

/** Runs in the page. Returns the time from the arrival of a message until the list is updated and laid out. */
async function arrive(fields: object): Promise<number> {
  const load = new Function('path', 'return import(path)')
  const [{ events }, { state }] = await Promise.all(
    ['/src/runtime/events.ts', '/src/store/index.ts'].map((path) => load(path)),
  )
  // Lets work left over from the previous message finish before the clock starts.
  await new Promise((resolve) => setTimeout(resolve, 50))
  const start = performance.now()
  events.emit('chat-message', { ...fields, type: 'group', id: 'stu1', toId: state.vuex_chat.to.id })
  // The timer runs after all pending microtasks, and reading the box then forces the layout, so
  // both are part of the measured time.
  await new Promise((resolve) => setTimeout(resolve))
  document.body.getBoundingClientRect()
  return performance.now() - start
}
