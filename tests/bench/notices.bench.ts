import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { comeBackAs, onPhone, signIn } from './app.ts'
import type { Figure } from './figure.ts'

const NOTICES = 20
const NOTICE_GAP = 35
/** In ms: by then, any refresh that was delayed has been sent. */
const QUIET_TIME = 3000

/** How often the dispatcher's open repair list is refreshed when many repairs are reported at once. */
export default function notices(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    const { token } = await signIn(address, 'teacher')
    await openList(page, address)
    let refreshes = 0
    page.on('request', (request) => /Repair\/index.*refresh=1/.test(request.url()) && refreshes++)

    for (let room = 1; room <= NOTICES; room++) {
      const body = JSON.stringify({ type: 0, location: `${room}号教室`, content: '<p>灯不亮</p>' })
      await Promise.all([
        fetch(`${address}api/Logistic.Repair/add`, {
          method: 'POST',
          headers: { authorization: token },
          body,
        }),
        wait(NOTICE_GAP),
      ])
    }
    await wait(QUIET_TIME)
    const isShown = await page.getByText(`${NOTICES}号教室`, { exact: true }).isVisible()
    return [
      {
        what: 'Refreshes of an open list for 20 notices in a second',
        value: refreshes,
        unit: '×',
        budget: 2,
      },
      { what: '… last change missing from the list', value: Number(!isShown), unit: '×', budget: 0 },
    ]
  })
}

/** Opens the repair list, and resolves when its rows are shown and the socket is logged in. */
async function openList(page: Page, address: string) {
  await comeBackAs(page, address, 'admin')
  const loggedIn = page
    .waitForEvent('websocket', (socket) => socket.url().includes('/socket'))
    .then((socket) =>
      socket.waitForEvent('framereceived', ({ payload }) => payload.includes('"type":"login"')),
    )
  await page.goto(`${address}#/pages_work/repair/repair`)
  await Promise.all([loggedIn, page.getByText('指派工单').first().waitFor()])
}
