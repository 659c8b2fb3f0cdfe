/*
 * Opens the class trend with made-up results for a large grade, then chooses another subject, type
 * and measure. It counts the requests this causes and how often the page reads each row. To count
 * reads, it replaces the row lists inside the running page with proxies, which is possible only
 * after the trend has been loaded and shown. The counter stays in the page and is reached through
 * a handle.
 */
import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const [CLASSES, EXAMS, CLASS_SIZE] = [8, 10, 50]

const times = <Value>(length: number, make: (index: number) => Value) =>
  Array.from({ length }, (_, index) => make(index))

function largeTrend() {
  // Values follow from the seat, so they are the same in every run: seat 0 has a total of 200 and
  // rank 1, and the rank changes run from -2 to 2 and from -3 to 3.
  const student = (room: number, seat: number) => ({
    stucode: `stu${room * CLASS_SIZE + seat}`,
    ...{ total: 200 - seat, schoolrank: seat + 1, classrankT: (seat % 5) - 2, schoolrankT: (seat % 7) - 3 },
    ...{ result: { 数学: 100 - seat }, subjectrank: { 数学: seat + 1 }, subjectrank2: { 数学: seat + 1 } },
  })
  const exam = () =>
    Object.fromEntries(
      times(CLASSES, (room) => [`cls${room}`, times(CLASS_SIZE, (seat) => student(room, seat))]),
    )
  // Exams are keyed by their time in seconds, a week apart. The first key is the examtime with
  // which the page is opened below.
  return { rows: Object.fromEntries(times(EXAMS, (week) => [1_790_000_000 + week * 604_800, exam()])) }
}

/** The page with the class trend. `reads` counts how often a row is read from its list. */
interface TrendPage {
  trend: { exams: { classes: Record<string, object[]> }[] }
  reads: number
}

/** What choosing another subject or type costs in the class trend of a large grade. */
export default function scores(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.route('**/Electronic.Examresult/classTrend*', (route) =>
      route.fulfill({ json: { status: 200, data: largeTrend() } }),
    )
    await comeBackAs(page, address, 'teacher')
    await page.goto(`${address}#/pages_work/score/score`)
    await page.getByText('期末模拟考试').first().waitFor()
    const classes = times(CLASSES, (room) => ({ value: `cls${room}`, text: `${room + 1}班` }))
    await page.evaluate((classes) => {
      const query = {
        item: '{"classcode":"cls0","examtime":1790000000}',
        subject: '[{"value":1,"text":"数学"}]',
      }
      $fn.go('/pages_work/score/analyse', {
        query,
        success: ({ eventChannel }) => eventChannel.emit('classArr', classes),
      })
    }, classes)
    await page.getByText('合计').waitFor()

    const watched = await page.evaluateHandle(() => {
      const watched: TrendPage = { trend: Reflect.get($fn.uniapi.page()!.$vm!, 'trend'), reads: 0 }
      const get = (rows: object[], key: string | symbol) => {
        // Only an index such as "12" counts as reading a row. Other keys, such as length or map,
        // pass through uncounted. String() is needed because a symbol can't be tested as it is.
        if (/^\d+$/.test(String(key))) watched.reads++
        return Reflect.get(rows, key)
      }
      for (const { classes } of watched.trend.exams)
        for (const code in classes) classes[code] = new Proxy(classes[code], { get })
      return watched
    })
    let requests = 0
    page.on('request', (request) => (requests += Number(request.url().includes('Examresult'))))
    const reads = []
    for (const [role, name] of [
      ['tab', '数学'],
      ['radio', '退步'],
      ['radio', '平均分'],
    ] as const) {
      await page.getByRole(role, { name }).click()
      // Gives the page a frame to react to the click before the reads are taken.
      await page.evaluate(() => new Promise(requestAnimationFrame))
      // Takes the count and sets it back to 0 in one step, so each choice is measured by itself.
      reads.push(await watched.evaluate((counter) => [counter.reads, (counter.reads = 0)][0]))
    }
    // The worst of the three choices counts: 4,000 reads over 8 × 10 × 50 rows make 1 per row.
    const perRow = Math.max(...reads) / (CLASSES * EXAMS * CLASS_SIZE)
    return [
      {
        what: 'Requests for another subject or type in a class trend',
        value: requests,
        unit: '×',
        budget: 0,
      },
      { what: 'Reads of each of its 4,000 result rows', value: perRow, unit: '×', budget: 1 },
    ]
  })
}
