/*
 * Tests punching, the management of rules and the effect of leave, by sending requests to a demo
 * school whose clock starts at 07:50 on a working day. Each request is made as a named account,
 * and the tests then check the reply, the stored rows or both. What is accepted depends on the
 * clock, so tests move it before a punch or a listing when another time matters. Some also
 * overwrite a stored leave or member directly to set up their case.
 */
import { expect, test } from 'vitest'
import { gcj02Offset } from '../../src/lib/gcj02.ts'
import { moment } from '../core/index.ts'
import { useService } from '../core/testing.ts'
import type { Json } from '../core/testing.ts'
import { filledTimes } from './periods.ts'
import { CAMPUS, INSTITUTE } from './places.ts'

// A Wednesday.
const demo = useService('2026-03-18 07:50')

const RULES = '/Electronic.Clockin'
const PUNCHES = '/Electronic.Clockinfo'
const at = ({ lng, lat }: typeof CAMPUS) => ({ longitude: lng, latitude: lat })
/**
 * `fields` comes last, so a test can replace the slot, the rule or the place of a punch that would
 * otherwise be made at the campus for 08:00. `action` selects another way of punching, such as
 * `outAdd`.
 */
const punch = (account: string, fields: object = {}, action = 'add') =>
  demo
    .as(account)
    .post(`${PUNCHES}/${action}`, { clockinid: 1, clockinfo: '08:00', ...at(CAMPUS), ...fields })
const lastPunch = () => demo.school.clockin.punches.at(-1)!
/**
 * The rule gets "office" as its only member because that account has no rule yet. A member who
 * already had one would make `refuseBound` reject it.
 */
const newRule = (fields: object = {}) => ({
  ...demo.school.clockin.rules[1],
  mems: demo.member('office').uniquecode,
  starttime: moment('2026-03-02'),
  nodate: '',
  ...fields,
})

// Lateness counts in whole minutes, so 08:00:40 is still punctual for 08:00, while 08:03 is three
// minutes late. Leaving at exactly 17:00 isn't early.
test.each([
  ['08:00:40', '08:00', 1, '正常'],
  ['08:03', '08:00', 2, '迟到3分钟'],
  ['16:45', '17:00', 3, '早退15分钟'],
  ['17:00', '17:00', 1, '正常'],
])('a punch at %s for %s is judged, and taken once', async (time, clockinfo, status, detail) => {
  demo.school.clock.set(`2026-03-18 ${time}`)
  await punch('teacher', { clockinfo })
  expect(lastPunch()).toMatchObject({ uniquecode: demo.member('teacher').uniquecode, status, detail })
  expect((await punch('teacher', { clockinfo })).msg).toBe('已打卡')
})

test('refused punches leave nothing behind', async () => {
  const before = demo.school.clockin.punches.length
  const refusal = async (...values: Parameters<typeof punch>) => (await punch(...values)).msg
  expect(await refusal('teacher', at(INSTITUTE))).toBe('不在打卡位置范围内')
  // At 07:50 the window for 17:00 hasn't opened yet.
  expect(await refusal('teacher', { clockinfo: '17:00' })).toBe('不在打卡时间范围内')
  expect(await refusal('teacher', { uniquecode: demo.member('admin').uniquecode })).toBe('只能为本人打卡')
  expect(await refusal('office')).toBe('不在该规则的打卡人员中')
  expect(await refusal('gate', { clockinid: 3, clockinfo: '06:30' })).toBe('请拍照打卡')
  demo.school.clock.set('2026-03-18 12:00')
  // By noon the window for 08:00, the default slot of `punch`, is over.
  expect(await refusal('teacher')).toBe('不在打卡时间范围内')
  expect(demo.school.clockin.punches).toHaveLength(before)
})

test('off duty the place counts only where the rule says so', async () => {
  demo.school.clock.set('2026-03-18 17:05')
  const away = { clockinfo: '17:00', ...at(INSTITUTE) }
  expect((await punch('teacher', away)).status).toBe(200)
  // The same place passes under rule 1 but not under rule 2. The leader's next punch, made at the
  // campus, shows that only the place was in the way.
  expect((await punch('leader', { ...away, clockinid: 2 })).msg).toBe('不在打卡位置范围内')
  expect((await punch('leader', { clockinfo: '17:00', clockinid: 2 })).status).toBe(200)
})

test('only an administrator of the same school approves, corrects and replaces', async () => {
  const { data: id } = await punch('teacher', at(INSTITUTE), 'outAdd')
  const remark = { id, reason: '外出教研' }
  const stranger = demo.school.members.find(({ school_id }) => school_id === 102)!
  stranger.role_id = '255'
  for (const account of ['teacher', stranger.uniquecode])
    for (const action of ['outCheck', 'update'])
      expect((await demo.as(account).post(`${PUNCHES}/${action}`, remark)).status).toBe(400)
  // None of the four refused requests may have touched the punch.
  expect(lastPunch()).toMatchObject({ status: 5, maketype: 0 })
  // The `maker` sent by the client must be ignored: the stored one is the account that made the
  // request.
  await demo.as('admin').post(`${PUNCHES}/outCheck`, { ...remark, maker: 'usr1' })
  expect(lastPunch()).toMatchObject({ status: 1, maketype: 2, maker: demo.member('admin').uniquecode })

  const missing = { uniquecode: demo.member('leader').uniquecode, clockinid: 2, reason: '忘记打卡' }
  const replace = (time: string) => punch('admin', { ...missing, clocktime: moment(time) }, 'replaceAdd')
  // The clock still stands at 2026-03-18, so this would replace a punch that isn't due yet.
  expect((await replace('2026-03-19 07:40')).status).toBe(400)
  await replace('2026-03-18 07:40')
  expect(lastPunch()).toMatchObject({ ...missing, status: 1, maketype: 1, clocktype: 1 })
  // 07:41 falls into the same slot as the replacement for 07:40, so it counts as a second punch.
  expect((await replace('2026-03-18 07:41')).msg).toBe('已打卡')
})

test("others' rules and punches are for administrators", async () => {
  const teacher = demo.as('teacher')
  const { uniquecode } = demo.member('leader')
  const replies = await Promise.all([
    teacher.get(`${RULES}/index`, { memcode: uniquecode }),
    teacher.get(`${RULES}/index`, { uniquecode: demo.member('teacher').uniquecode }),
    teacher.get(`${RULES}/view`, { id: 2 }),
    teacher.get(`${PUNCHES}/index`, { clockinid: 1 }),
    teacher.get(`${PUNCHES}/index`, { clockinid: 2, uniquecode }),
    teacher.post(`${RULES}/add`, newRule()),
    teacher.post(`${RULES}/update`, newRule({ id: 1 })),
    teacher.post(`${RULES}/delete`, { ids: 1 }),
  ])
  // Comparing sets checks all replies at once: a single success or a different refusal would add
  // another message.
  expect(new Set(replies.map(({ msg }) => msg))).toEqual(new Set(['没有考勤管理权限']))
})

// In the second case the cycle starts on Monday 03-02. Its first week works on that Monday and on
// the weekend, 03-07 and 03-08; the week from 03-09 is off, and 03-16 opens the next cycle. In the
// fourth, 06-19 is the fifth day of the fifth lunar month, so it drops out.
test.each([
  [{ nodate: '2026-03-03', endtime: moment('2026-03-05') }, '03-01#03-31', '03-02 03-04 03-05'],
  [{ period: 2, weektime: '1' }, '03-01#03-16', '03-02 03-07 03-08 03-16'],
  [{ holiday: true }, '04-30#05-06', '04-30 05-06'],
  [{ holiday: true }, '06-18#06-19', '06-18'],
  [{ holiday: false }, '04-30#05-01', '04-30 05-01'],
])('working dates of %j', async (fields, range, dates) => {
  // A rule can't begin before the day on which it is added. With the clock left at 03-18, the
  // dates in early March would be missing.
  demo.school.clock.set('2026-03-02 07:30')
  const admin = demo.as('admin')
  const { data: ids } = await admin.post(`${RULES}/add`, newRule(fields))
  // Turns "03-01#03-31" into two times joined by "#", the form that `spanOf` reads.
  const clocktimes = range.replace(/\d\d-\d\d/g, (day) => String(moment(`2026-${day}`)))
  const { data } = await admin.get(`${RULES}/getClocktime`, { ids, clocktimes })
  expect(data[0].clocktime).toEqual(dates.split(' ').map((day) => `2026-${day}`))
})

test('a moment gives the rules worked that day, a range those in force; a member under one is taken', async () => {
  demo.school.clock.set('2026-03-02 07:30')
  const admin = demo.as('admin')
  const { uniquecode } = demo.member('office')
  expect((await admin.get(`${RULES}/getMems`)).data).toContain(uniquecode)
  await admin.post(`${RULES}/add`, newRule({ endtime: moment('2026-03-18') }))
  expect((await admin.get(`${RULES}/getMems`)).data).not.toContain(uniquecode)
  const count = async (...times: string[]) =>
    (await demo.as('office').get(`${RULES}/index`, { clocktime: times.map(moment).join('#') })).data.total
  // The end date counts as a whole day, so 23:00 on the last day is still covered.
  expect(await count('2026-03-18 23:00')).toBe(1)
  expect(await count('2026-03-19')).toBe(0)
  // 03-07 is a Saturday, on which this rule doesn't work. A range only asks whether the rule is in
  // force, so the weekend as a range finds it.
  expect(await count('2026-03-07')).toBe(0)
  expect(await count('2026-03-07', '2026-03-08')).toBe(1)
  expect(await count('2026-02-23', '2026-03-02')).toBe(1)
})

// Each case spoils one field: a member who can't have a rule, no slots, a place without
// coordinates, a weekday beyond 7, and an end long before the start.
test.each([
  { mems: 'stu1' },
  { times: '[]' },
  { location: '[{"range":5}]' },
  { weektime: '9' },
  { endtime: 86400 },
])('a rule with %j is refused', async (fields) => {
  expect((await demo.as('admin').post(`${RULES}/add`, newRule(fields))).status).toBe(400)
})

test('filled windows stay apart, respect those already set, and create no rule', async () => {
  // Copied, because rules are added to the array in place; comparing it with itself would prove
  // nothing.
  const rules = [...demo.school.clockin.rules]
  const times = [
    { ontime: '00:20', downtime: '12:00' },
    { ontime: '12:30', downtime: '23:30' },
  ]
  const { data } = await demo
    .as('admin')
    .post(`${RULES}/add`, { action: 'times', times: JSON.stringify(times) })
  // The gap between 12:00 and 12:30 is split in the middle: the first window ends at 12:15 and the
  // next starts a minute later. The outer ends stay within the day.
  expect(data).toMatchObject([
    { onstart: '00:00', downend: '12:15' },
    { onstart: '12:16', downend: '23:59' },
  ])
  expect(demo.school.clockin.rules).toEqual(rules)
  // An end that is already set is kept, and the next window starts one minute after it.
  expect(filledTimes([{ ...data[0], downend: '12:25' }, times[1]])).toMatchObject([
    { downend: '12:25' },
    { onstart: '12:26' },
  ])
})

test('nearby places: a fix is converted, a map position is not, and the fence decides `dist`', async () => {
  const near = async (fields: object): Promise<Json[]> =>
    (await demo.as('teacher').get(`${RULES}/getLocation`, { ...fields })).data
  // Subtracting the offset gives roughly what a device would report at the campus, which the
  // service has to shift back.
  const [east, north] = gcj02Offset(CAMPUS.lng, CAMPUS.lat)
  const fix = { lng: CAMPUS.lng - east, lat: CAMPUS.lat - north }
  const places = await near(fix)
  expect(places[0].title).toBe(CAMPUS.title)
  expect(places.map(({ distance }) => distance)).toEqual(
    places.map(({ distance }) => distance).sort((a, b) => a - b),
  )
  // With this provider the position is already in map coordinates. Converting it again would move
  // it away from the campus, and the distance wouldn't be 0.
  expect((await near({ ...CAMPUS, provider: 'gcj02' }))[0].distance).toBe(0)
  expect((await near({ ...fix, clockinid: 2 })).map(({ dist }) => dist)).toEqual([0, 0, 0, 0])
  // In the corner that the fence cuts off, but inside its bounding box.
  const outside = await near({ lng: 118.5091, lat: 31.691, provider: 'gcj02', clockinid: 2 })
  expect(outside[0].dist).toBeGreaterThan(0)
  expect(outside.map(({ title }) => title)).not.toContain(CAMPUS.title)
})

test("the teacher's two months hold every kind of punch, and none of today", async () => {
  const { uniquecode } = demo.member('teacher')
  const { rows } = (await demo.as('teacher').get(`${PUNCHES}/index`, { clockinid: 1, uniquecode })).data
  const kinds = new Set((rows as Json[]).map(({ status, maketype }) => `${status}/${maketype}`))
  expect([...kinds].sort()).toEqual(['1/0', '1/1', '1/2', '2/0', '3/0', '4/0', '5/0'])
  // Rows run from old to new, so checking the last one is enough. The other tests need today's
  // slots to be unused.
  expect(rows.at(-1).clocktime).toBeLessThan(moment('2026-03-18'))
})

test.each(['bureau', 'bureau2'])(
  '%s punches on any day, and sees the punches of its staff',
  async (account) => {
    const { uniquecode } = demo.member(account)
    // 2026-03-22 is a Sunday.
    const own = await demo
      .as(account)
      .get(`${RULES}/index`, { memcode: uniquecode, clocktime: moment('2026-03-22') })
    expect(own.data.total).toBe(1)
    const { rows } = (await demo.as(account).get(`${RULES}/index`, { uniquecode })).data
    // The punch listing accepts several rule ids joined by commas.
    const clockinid = rows.map(({ id }: Json) => id).join()
    const punches = (await demo.as(account).get(`${PUNCHES}/index`, { clockinid })).data.rows as Json[]
    expect(new Set(punches.map((row) => row.uniquecode)).size).toBeGreaterThan(5)
  },
)

test('approved leave excuses past slots, until the member is back or the leave is revoked', async () => {
  const { uniquecode } = demo.member('teacher')
  const leave = demo.school.leave.leaves.find(
    ({ memcode, status }) => memcode === uniquecode && status === 2,
  )!
  Object.assign(leave, { start_time: moment('2026-03-18 08:00'), duration: '1.4d', durationno: '' })
  const today = { clockinid: 1, uniquecode, starttime: moment('2026-03-18'), endtime: moment('2026-03-20') }
  const punches = async () =>
    ((await demo.as('teacher').get(`${PUNCHES}/index`, today)).data.rows as Json[]).map(
      ({ clockinfo, status }) => `${clockinfo} ${status}`,
    )
  // The leave covers the 08:00 slot, but its window is still open and the teacher could yet punch.
  expect(await punches()).toEqual([])
  demo.school.clock.set('2026-03-18 12:00')
  expect(await punches()).toEqual(['08:00 4'])
  demo.school.clock.set('2026-03-18 17:00')
  await punch('teacher', { clockinfo: '17:00' })
  // A real punch stands even though it was made during the leave.
  expect(await punches()).toEqual(['08:00 4', '17:00 1'])
  // On leave until noon of the second day.
  demo.school.clock.set('2026-03-20 07:00')
  expect(await punches()).toEqual(['08:00 4', '17:00 1', '08:00 4'])

  // This record was created by the listing, not by a punch. `excusedSlots` keeps it and finds it
  // again, so the correction below survives later listings.
  const [{ id }] = (await demo.as('teacher').get(`${PUNCHES}/index`, today)).data.rows
  await demo.as('admin').post(`${PUNCHES}/update`, { id, reason: '当天到岗' })
  expect(await punches()).toEqual(['08:00 1', '17:00 1', '08:00 4'])
  // With the return set to 18:00 on the first day, the next morning is no longer excused. The
  // corrected record stays as it is.
  Object.assign(leave, { status: 3, back_time: moment('2026-03-18 18:00') })
  expect(await punches()).toEqual(['08:00 1', '17:00 1'])
})

// A leave moves the due time. Three hours from 08:00 end at 11:00, so 11:40 is 40 minutes late,
// whereas four hours end at 12:00. A leave from 15:00 allows going at 15:00, and 14:50 is ten
// minutes early.
test.each([
  ['08:00', '4.0h', '11:40', '08:00', '正常'],
  ['08:00', '3.0h', '11:40', '08:00', '迟到40分钟'],
  ['15:00', '1.0d', '15:00', '17:00', '正常'],
  ['15:00', '1.0d', '14:50', '17:00', '早退10分钟'],
])(
  'on leave from %s for %s, a punch at %s for %s is %s',
  async (start, duration, time, clockinfo, detail) => {
    const { uniquecode } = demo.member('teacher')
    const [leave] = demo.school.leave.leaves.filter(
      ({ memcode, status }) => memcode === uniquecode && status === 2,
    )
    Object.assign(leave, { start_time: moment(`2026-03-18 ${start}`), duration, durationno: '' })
    demo.school.clock.set(`2026-03-18 ${time}`)
    await punch('teacher', { clockinfo })
    expect(lastPunch()).toMatchObject({ uniquecode, detail })
  },
)
