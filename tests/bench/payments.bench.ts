/*
 * Plays a class paying in quick succession, and counts how often the teacher's open page asks for
 * the collection again. The test sits between app and server: it answers the view request with its
 * own count of payments, and sends notices through the page's socket. At the end, the number on
 * the page is compared with the payments made, so reloading too rarely fails as well.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { WebSocketRoute } from 'playwright-core'
import { comeBackAs, onPhone, signIn } from './app.ts'
import type { Figure } from './figure.ts'

const PAYMENTS = 40
const GAP = 20
/** In ms: by then, any reload that was delayed has been sent. */
const QUIET_TIME = 3000

async function newestCollection(address: string) {
  const { token } = await signIn(address, 'teacher')
  const reply = await fetch(`${address}api/Electronic.Collection/index`, {
    headers: { authorization: token },
  })
  return (await reply.json()).data.rows[0]
}

/**
 * How often a teacher's open page reloads while a whole class pays. Each payment sends a notice, and raises the count
 * in the reply.
 */
export default function payments(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    const collection = await newestCollection(address)
    const { collection_id, classids } = collection
    const sockets: WebSocketRoute[] = []
    let [paid, reloads] = [0, 0]
    await page.routeWebSocket(/\/socket/, (socket) => {
      // Real messages still pass in both directions, while the test can add its own.
      socket.connectToServer()
      sockets.push(socket)
    })
    await page.route(/Collection\/view/, (route) => {
      // Loads before the first payment belong to opening the page and don't count.
      if (paid) reloads++
      return route.fulfill({ json: { status: 200, data: { ...collection, num: paid } } })
    })
    await comeBackAs(page, address, 'teacher')
    await page.goto(
      `${address}#/pages_tool/pay/detail-teach?collection_id=${collection_id}&classid=${classids}`,
    )
    await page.getByText('已交(0)').waitFor()
    await wait(QUIET_TIME)

    const notice = { type: 'server', data: { type: 'Pay', _type: 'Electronic.Pay', collection_id, total: 1 } }
    const pay = async (at: number) => {
      // All payments are started together and spread by their delay: the first comes at once, the
      // last after 39 × 20 = 780 ms.
      await wait(at * GAP)
      // The count rises before the notice goes out, so a reload that the notice sets off already
      // finds this payment.
      paid++
      // If the page has connected more than once, the newest socket gets the notice.
      sockets.at(-1)?.send(JSON.stringify(notice))
    }
    await Promise.all(Array.from({ length: PAYMENTS }, (_, at) => pay(at)))
    await wait(QUIET_TIME)
    const shown = Number((await page.getByText(/已交\(/).innerText()).replace(/\D/g, ''))
    return [
      {
        what: `Reloads of the teacher's page for ${PAYMENTS} payments in a second`,
        value: reloads,
        unit: '',
        budget: 2,
      },
      { what: '… payments that it does not show', value: PAYMENTS - shown, unit: '', budget: 0 },
    ]
  })
}
