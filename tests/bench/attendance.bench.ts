/*
 * Builds 24,000 punches (300 members × 20 days × 4 slots) in Node, then times their analysis in a
 * page as a multiple of what `JSON.parse` needs for the same text. Parsing is the yardstick, so a
 * slower machine affects both halves of the ratio. The median of 15 such ratios is reported, and
 * the budget of 1 lets the analysis take as long as the parsing.
 */
import { onPhone } from './app.ts'
import { median, type Figure } from './figure.ts'

type Analysis = typeof import('../../src/pages_work/clock/analysis.ts')

const MEMBERS = 300
const DAYS = 20
const TIMES = [
  { ontime: '08:00', downtime: '12:00' },
  { ontime: '13:30', downtime: '17:00' },
]

function monthOfPunches(codes: string[], dates: string[]) {
  const slots = TIMES.flatMap(({ ontime, downtime }) => [ontime, downtime])
  const place = { longitude: 118.5073, latitude: 31.6894, address: '青禾实验学校', image: '' }
  const verdict = { status: 1, detail: '正常', maketype: 0, maker: '', reason: '', makeimage: '' }
  let id = 0
  return dates.flatMap((date) =>
    slots.flatMap((clockinfo, slot) =>
      codes.map((uniquecode, member) => {
        // In seconds. Member 0 punches exactly at the slot's time and each next one 5 s earlier,
        // so member 299 is 1,495 s early.
        const clocktime = new Date(`${date}T${clockinfo}`).getTime() / 1000 - member * 5
        const head = { id: ++id, clockinid: 1, school_id: 101, uniquecode, clockinfo }
        return { ...head, clocktype: (slot % 2) + 1, clocktime, ...place, ...verdict }
      }),
    ),
  )
}

/**
 * How long it takes to find a team's absent days and missing punches, compared with parsing the reply that lists the
 * punches.
 */
export default function attendance(): Promise<Figure[]> {
  const codes = Array.from({ length: MEMBERS }, (_, index) => `usr${1000 + index}`)
  // The indexes 0 to 19 give the 10th to the 29th, so the day needs no padding and stays within
  // March.
  const dates = Array.from({ length: DAYS }, (_, index) => `2026-03-${index + 10}`)
  const reply = JSON.stringify(monthOfPunches(codes, dates))
  const rules = [{ id: 1, mems: codes.join(','), times: TIMES }]
  return onPhone(async (page, address) => {
    // A plain file of the same origin: the page can import the module without the app running
    // beside it.
    await page.goto(`${address}package.json`)
    const analysis = await page.evaluateHandle<Analysis>(
      `import('${address}src/pages_work/clock/analysis.ts')`,
    )
    const ratios = await analysis.evaluate(
      ({ analyzeAttendance }, { reply, rules, dates }) =>
        Array.from({ length: 15 }, () => {
          const start = performance.now()
          const punches = JSON.parse(reply)
          const parsed = performance.now()
          analyzeAttendance([{ id: 1, clocktime: dates }], rules, punches)
          return (performance.now() - parsed) / (parsed - start)
        }),
      { reply, rules, dates },
    )
    return [
      {
        what: 'Attendance of 24,000 punches, against parsing them',
        value: median(ratios),
        unit: '×',
        budget: 1,
      },
    ]
  })
}
