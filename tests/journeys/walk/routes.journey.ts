import { expect } from 'vitest'
import { routeTable } from '../../../src/config/routes.ts'
import { accessFaults } from '../axe.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'
import { emptinessClaimed } from './in-page.ts'
import { Walker } from './walker.ts'

// docs/testing.md explains these settings.
const { ROUTES = '', ACCOUNT = 'admin', PICTURES, WIDTH = '320' } = process.env

const HEIGHT = 720
/** How many routes one journey opens, so that it stays within its time limit. */
const ROUTES_A_JOURNEY = 20

/** Queries for screens that close again if they are opened without one. */
const NEEDED_QUERIES: Record<string, string | undefined> = {
  '/pages_index/lesson/other': 'lectureid=1',
  '/pages_work/supervision/projectList': 'type=1',
  '/pages_work/teaching/projectList': 'type=2',
  '/pages_index/smartCampus/detail': `tabitem=${encodeURIComponent('{"menuid":843,"name":"通知公告","node":"notice"}')}`,
  '/pages_work/salary/salaryDetail': 'id=1&yearmonth=2026-03',
  '/pages_work/salary/attendanceDetail': 'id=1&yearmonth=2026-03',
  '/pages_index/homework/detail': 'classids=1',
  '/pages_index/leave/releave': `item=${encodeURIComponent('{"id":1}')}`,
}

/** Screens that can't be opened by their address, and the message with which they close. */
const REFUSALS: Record<string, string | undefined> = { '/pages_index/message/chat': '没有聊天对象' }

const allRoutes = routeTable.map(({ path }) => `/${path}`)

/** The addresses of all routes that contain a word, such as "repair". With "repair/add?id=3", they get that query. */
function addressesFor(choice: string): string[] {
  const [word, query] = choice.split('?')
  const routes = allRoutes.filter((route) => route.includes(word))
  if (!routes.length) throw new Error(`No route holds "${word}"`)
  return routes.map((route) => [route, query || NEEDED_QUERIES[route]].filter(Boolean).join('?'))
}

const SERVICES = ['well', 'failing', 'refusing'] as const

/**
 * Requests that the app sends in the background on any screen. Statistics only ask for the semesters after a second, when
 * the next screen may be open.
 */
const BACKGROUND = /\/(Chat|Message|Unit\.(Member|Semester))\//

/**
 * Makes the service fail, or refuse every request without a reason. Returns the paths it has refused, without the
 * background ones.
 */
async function breakService(phone: Phone, service: (typeof SERVICES)[number]): Promise<Set<string>> {
  const refused = new Set<string>()
  phone.expectTrouble(/^500: |status of 500/)
  await phone.page.route('**/api/**', (route) => {
    if (service === 'failing') return route.fulfill({ status: 500, body: '' })
    const { pathname } = new URL(route.request().url())
    if (!BACKGROUND.test(pathname)) refused.add(pathname)
    return route.fulfill({ json: { status: 500, msg: '' } })
  })
  return refused
}

async function walk(phone: Phone, addresses: string[], service: (typeof SERVICES)[number]) {
  const walker = new Walker(phone)
  await phone.page.setViewportSize({ width: Number(WIDTH), height: HEIGHT })
  await comeBackAs(phone, ACCOUNT, '')
  await walker.restart()
  const refused = service === 'well' ? undefined : await breakService(phone, service)
  const faults: string[] = []
  for (const address of addresses) {
    refused?.clear()
    const found = await walker.visit(address, REFUSALS[address])
    const claim = refused?.size && (await phone.page.evaluate(emptinessClaimed))
    if (claim) found.push(`${address}: says "${claim}" after a refusal of ${[...refused].join()}`)
    if (service === 'well')
      found.push(
        ...(await accessFaults(phone.page, ['critical', 'serious'])).map((fault) => `${address}: ${fault}`),
      )
    faults.push(...found)
    if (PICTURES) {
      const name = address.slice(1).replaceAll(/\W+/g, '-')
      await phone.page.screenshot({
        path: `${PICTURES}/${name}.${ACCOUNT}.${service}.png`,
        animations: 'disabled',
      })
    }
    // Starts again if something is left on the screen, such as a dialog or, in a picture, a short message.
    if (found.length || PICTURES || (await walker.hasDialog())) await walker.restart()
  }
  expect(faults).toEqual([])
}

const chosen = ROUTES.split(',').flatMap(addressesFor)
for (let first = 0; first < chosen.length; first += ROUTES_A_JOURNEY) {
  const addresses = chosen.slice(first, first + ROUTES_A_JOURNEY)
  for (const service of SERVICES) {
    journey(
      `routes ${first + 1} to ${first + addresses.length} open with the service ${service}`,
      ({ phone }) => walk(phone, addresses, service),
    )
  }
}
