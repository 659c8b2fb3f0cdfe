/*
 * Signs in, opens a module of picture books and counts the requests for titles while it plays
 * through twice. The budget of 3 allows one request per book, so the second pass may not add any.
 */
import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const FIRST_ENTRIES = ['第一次排练', '挖个小树坑', '白色的操场']

/** What it costs to play a module of three picture books twice in a row. */
export default function books(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    let value = 0
    // Listens before the first navigation, so that early requests count too; a match adds 1, any
    // other request 0.
    page.on('request', (request) => (value += Number(request.url().includes('/schoolOutView'))))
    await comeBackAs(page, address, 'teacher')
    await page.goto(`${address}#/pages_study/outclass/outclass`)
    for (const name of ['校园绘本', '我们的合唱团', '循环播放'])
      await page.getByRole('button', { name }).click()
    const reaches = (entry: string) => page.locator('.current', { hasText: entry }).waitFor()
    await reaches(FIRST_ENTRIES[0])
    await page.getByRole('button', { name: '开始', exact: true }).click()
    for (const entry of [...FIRST_ENTRIES, ...FIRST_ENTRIES]) await reaches(entry)
    return [{ what: 'Requests for titles, twice through three picture books', value, unit: '×', budget: 3 }]
  })
}
