/*
 * Adds up the bytes of chart and editor code that arrive while the news list opens. The listener
 * has to be in place before the first navigation, or early responses would be missed.
 */
import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const LIBRARIES = /echarts|zrender|squire/

/** The news list links to an editor and to charts, but must not load them. */
export default function news(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    const bodies: Promise<Buffer>[] = []
    page.on('response', (response) => LIBRARIES.test(response.url()) && bodies.push(response.body()))
    await comeBackAs(page, address, 'admin')
    await page.goto(`${address}#/pages_index/smartCampus/smartCampus`)
    await page.getByRole('heading', { name: '家长开放日邀请函' }).waitFor()
    // Libraries may be requested after the list is shown, so the sum waits until the network is
    // quiet.
    await page.waitForLoadState('networkidle')
    const value = (await Promise.all(bodies)).reduce((sum, { length }) => sum + length, 0)
    return [{ what: 'Chart and editor libraries loaded with the news list', value, unit: 'bytes', budget: 0 }]
  })
}
