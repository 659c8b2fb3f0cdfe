// @vitest-environment node
import { expect, onTestFinished, test } from 'vitest'
import { seedCommon } from '../seed/index.ts'
import {
  announce,
  calendar,
  Clock,
  dateText,
  Done,
  escapeMarkup,
  foundInMySchool,
  hoursAgo,
  mine,
  moment,
  notify,
  pageOfTab,
  passes,
  refuse,
  startOfDay,
  text,
  timeText,
} from './index.ts'
import type { Fields, School } from './index.ts'
import { operations, pages } from './routes.ts'
import { byName, seedSubjects } from './subject.ts'
import { useService } from './testing.ts'

const demo = useService('2026-03-02 08:00')

test('a seed may read a subject that is listed after it; circles and names used twice are errors', () => {
  const seeded = (seeds: Record<string, (school: School) => unknown>) => {
    const subjects = Object.entries(seeds).map(([key, seed]) => [key, { seed, operations: [] }])
    return seedSubjects(seedCommon(new Clock()), Object.fromEntries(subjects))
  }
  // `news` comes first but needs `chat`, so reading a subject must seed it on demand. Being the
  // same object shows that `chat` wasn't seeded a second time.
  const school = seeded({ news: (school) => school.chat, chat: () => ({ messages: [] }) })
  expect(school.news).toBe(school.chat)
  expect(() => seeded({ news: (school) => school.chat, chat: (school) => school.news })).toThrow('itself')
  expect(() => seeded({ classes: () => [] })).toThrow('common table')
  expect(() => byName([{ 'GET /a': 1 }, { 'GET /a': 2 }])).toThrow('twice')
})

test('times are read and written in the school’s zone', () => {
  // The expected texts hold only where the machine's zone is UTC+8: 16:30 UTC on Sunday is 00:30
  // on Monday there, 1800 seconds after midnight.
  const time = Date.parse('2026-03-01T16:30:00Z') / 1000
  // The last form is above the limit for seconds, so it is read as milliseconds.
  for (const given of ['2026-3-2 00:30', '2026/03/02 00:30:00', time, time * 1000])
    expect(moment(given)).toBe(time)
  for (const given of ['', 'soon', null, {}]) expect(moment(given)).toBe(0)
  expect([dateText(time), timeText(time), calendar(time).weekday]).toEqual(['2026-03-02', '00:30', 1])
  expect(startOfDay(time)).toBe(time - 1800)
})

// One time before the waking hours, one within and one after them. At 08:20, one hour ago becomes
// 07:42:30, as each hour counts for 37.5 minutes; three hours ago falls before 07:00, skips the
// night and becomes 21:27:30 on the day before.
test.each(['2026-03-02 03:00', '2026-03-02 08:20', '2026-03-02 23:30'])(
  'whatever was written before %s was written by day, and in order',
  (now) => {
    const times = Array.from({ length: 60 }, (_, hours) => hoursAgo(moment(now), hours + 1))
    for (const time of times) expect(timeText(time) >= '07:00' && timeText(time) <= '22:00').toBe(true)
    expect(times).toEqual(times.toSorted((a, b) => b - a))
    expect(times[0]).toBeLessThan(moment(now))
    // Before 07:00, counting starts from 22:00 on the previous evening. So at 03:00, 48 hours ago
    // is really 53 hours back, which the limit of 57.6 hours still allows.
    expect(hoursAgo(moment(now), 48)).toBeGreaterThan(moment(now) - 2.4 * 86400)
  },
)

// Rows 1 to 4 have the statuses 0, 1, -1 and 0. The second case has no filter, so page 2 of 3 rows
// each holds just row 4. In the third, row 3 isn't in the requested tab, so the answer switches to
// the tab that has it and names it in `msgidstatus`. An unknown `msgid` leaves the requested tab
// in place.
test.each<[Fields, number[], Fields]>([
  [{ status: '0' }, [1, 4], { total: 2 }],
  [{ status: '', page: 2, limit: 3 }, [4], { total: 4 }],
  [{ status: '0', msgid: 3 }, [2, 3], { total: 2, msgidable: 1, msgidstatus: 1 }],
  [{ status: '0', msgid: 9 }, [1, 4], { total: 2, msgidable: 0, msgidstatus: 0 }],
])('a list with tabs answers %j', (params, ids, rest) => {
  const all = [0, 1, -1, 0].map((status, index) => ({ id: index + 1, status }))
  const tabs = '[{"value":0,"status":"0"},{"value":1,"status":"-1,1"}]'
  const { rows, ...page } = pageOfTab(all, { ...params, tabs }, 'status', (row, filter) =>
    passes(filter, row.status),
  )
  expect([rows.map(({ id }) => id), page]).toEqual([ids, rest])
})

test('another school’s row is not found, and another member’s is not mine', () => {
  const teacher = demo.member('teacher')
  const row = { id: 7, school_id: teacher.school_id, mem_id: teacher.mem_id, sender: teacher.uniquecode }
  // Both helpers return the row itself, so checks can be nested. The id may arrive as text.
  expect(mine(mine(foundInMySchool([row], '7', teacher), 'mem_id', teacher), 'sender', teacher)).toBe(row)
  expect(() => foundInMySchool([row], 7, demo.member('bureau'))).toThrow('记录不存在')
  expect(() => mine(row, 'sender', demo.member('office'))).toThrow('只能操作自己的记录')
})

test('notices reach each receiver once, with a total that is never empty', async () => {
  // Both connect before the announcement, so the teacher's silence shows that it was addressed to
  // the dorm member alone.
  const [dorm, teacher] = [await demo.connect('dorm'), await demo.connect('teacher')]
  announce(demo.running.service, [demo.member('dorm'), demo.member('dorm')], { type: 'Leave' })
  expect(await dorm.heard('server')).toEqual([{ type: 'Leave', total: 1 }])
  expect(await teacher.heard('server')).toEqual([])

  const letter = { title: '请假', content: '待确认', query: { msgid: 7, act: 'a&b' } }
  notify(demo.running.service, [demo.member('dorm')], letter)
  // The query object arrives as encoded text, so the & within a value can't split it. The date is
  // that of the service's clock, not the machine's.
  const { query, timestamp } = await dorm.hears('notice')
  expect([query, dateText(timestamp)]).toEqual(['msgid=7&act=a%26b', '2026-03-02'])
})

test('an operation reads uploads, knows its address and adds fields; a page is served beside the app', async () => {
  // Both tables are shared by the whole module, so the probes are removed when the test finishes,
  // even if it fails.
  operations.set('GET /Probe/index', ({ params, school, origin }) => {
    return new Done('', school.files.read(text(params.url))?.toString(), { origin })
  })
  // `refuse` throws, so it can stand in for the missing name, and the page then answers 400.
  pages.set('GET /probe', ({ params }) => escapeMarkup(text(params.name) || refuse('没有名称')))
  onTestFinished(() => void [operations.delete('GET /Probe/index'), pages.delete('GET /probe')])

  const { url } = await demo.as('teacher').upload('a.txt', '名单')
  const reply = await demo.as('teacher').get('/Probe/index', { url })
  expect(reply).toMatchObject({ status: 200, data: '名单', origin: demo.running.url })
  expect(await (await fetch(`${demo.running.url}/probe?name=<b>`)).text()).toBe('&#60;b&#62;')
  expect((await fetch(`${demo.running.url}/probe`)).status).toBe(400)
})
