/*
 * Tests that adding, changing or deleting a rule leaves earlier days as they were. A test sends
 * the change as the administrator, then asks which rule covers certain days, either as the
 * teacher's phone does or through the team's statistics. The clock starts at 07:30, when no slot
 * is over, so a change is put off until tomorrow only by a punch made today or by an ended rule
 * that still binds a member.
 */
import { expect, test } from 'vitest'
import { dateText, moment } from '../core/index.ts'
import { useService } from '../core/testing.ts'
import type { Json } from '../core/testing.ts'
import { CAMPUS } from './places.ts'

// A Wednesday.
const demo = useService('2026-03-18 07:30')

const RULES = '/Electronic.Clockin'
const PUNCHES = '/Electronic.Clockinfo'
/**
 * The end is the last instant of March, so that 1 April isn't included.
 */
const MONTH = [moment('2026-03-01'), moment('2026-04-01') - 1]
/**
 * The morning window is open until 12:00, so at 07:30 these times don't themselves delay a change.
 */
const EARLIER = JSON.stringify([
  {
    ontime: '07:00',
    onstart: '00:00',
    onend: '12:00',
    downtime: '17:00',
    downstart: '12:01',
    downend: '23:59',
  },
])

/**
 * Looked up at each call, so that `change` sends the rule as it is now with only the given fields
 * replaced.
 */
const ruleOf = (id = 1) => demo.school.clockin.rules.find((rule) => rule.id === id)!
const change = (fields: object, id = 1) =>
  demo.as('admin').post(`${RULES}/update`, { ...ruleOf(id), ...fields })
const punch = (clockinfo = '08:00') =>
  demo
    .as('teacher')
    .post(`${PUNCHES}/add`, { clockinid: 1, clockinfo, longitude: CAMPUS.lng, latitude: CAMPUS.lat })
const own = () => ({ memcode: demo.member('teacher').uniquecode })
const timesOn = async (day: string) => {
  const { rows } = (await demo.as('teacher').get(`${RULES}/index`, { ...own(), clocktime: moment(day) })).data
  return rows.map(({ times }: Json) => JSON.parse(times)[0].ontime)
}

/** The days on which work is expected, and the punches, each with its rule and as the team's statistics show them. */
async function monthOf(account = 'admin') {
  const admin = demo.as('admin')
  const { uniquecode } = demo.member(account)
  const clocktime = MONTH.join('#')
  const { rows } = (await admin.get(`${RULES}/index`, { uniquecode, clocktime })).data
  const ids = rows.map(({ id }: Json) => id).join()
  const [starttime, endtime] = MONTH
  const punches = (await admin.get(`${PUNCHES}/index`, { clockinid: ids, starttime, endtime })).data.rows
  const dates = (await admin.get(`${RULES}/getClocktime`, { ids, clocktimes: clocktime })).data
  // A rule counts for somebody on a day only if it lists the member and has that day among its
  // working dates.
  const ruleFor = (code: string, day: string) =>
    rows
      .filter(({ mems }: Json) => mems.split(',').includes(code))
      .filter(({ id }: Json) => dates.find((row: Json) => row.id === id).clocktime.includes(day))
  return { rows, punches, ruleFor }
}

test('changed times count from tomorrow once somebody has punched, also for a phone that knows nothing of it', async () => {
  await punch()
  expect((await change({ times: EARLIER })).msg).toBe('修改成功，2026-03-19起生效')
  // The new version now starts tomorrow, so `keepPast` has nothing more to store and no second old
  // version appears.
  expect((await change({ times: EARLIER, weektime: '1,2,3,4,5' })).msg).toContain('2026-03-19')
  expect([await timesOn('2026-03-17'), await timesOn('2026-03-18'), await timesOn('2026-03-19')]).toEqual([
    ['08:00'],
    ['08:00'],
    ['07:00'],
  ])
  demo.school.clock.set('2026-03-18 17:05')
  // The phone still sends id 1, which now belongs to tomorrow's version. `ruleOn` finds the one
  // that applies today.
  expect((await punch('17:00')).status).toBe(200)
  const today = {
    clockinid: 1,
    uniquecode: demo.member('teacher').uniquecode,
    starttime: moment('2026-03-18'),
  }
  expect((await demo.as('teacher').get(`${PUNCHES}/index`, today)).data.total).toBe(2)

  const { punches, ruleFor } = await monthOf()
  // Exactly one rule must cover each punch, and it must be the one that the punch refers to. This
  // fails if `keepPast` leaves earlier punches with the changed rule.
  for (const { uniquecode, clocktime, clockinid, clockinfo } of punches) {
    const day = dateText(clocktime)
    const [rule, ...others] = ruleFor(uniquecode, day)
    expect([rule?.id, others.length]).toEqual([clockinid, 0])
    expect(rule.times).toContain(clockinfo)
  }
  const { uniquecode } = demo.member('admin')
  const list = (await demo.as('admin').get(`${RULES}/index`, { uniquecode })).data.rows
  // Without a time, the list shows the current version but not the one kept for earlier days.
  expect(list.filter(({ name }: Json) => name === ruleOf().name)).toHaveLength(1)
})

test('before the first punch a change counts today; places, photo and excluded dates always do', async () => {
  const mems = ruleOf().mems.split(',')
  const { uniquecode } = demo.member('office')
  expect((await change({ mems: [...mems, uniquecode].join() })).msg).toBe('修改成功')
  const { ruleFor } = await monthOf()
  // The new member is expected from today on, and isn't absent on the days before.
  expect(['2026-03-17', '2026-03-18'].map((day) => ruleFor(uniquecode, day).length)).toEqual([0, 1])

  await punch()
  // The excluded dates lie on both sides of the change: 03-10 belongs to the old version and 03-20
  // to the new one. Only the times wait until tomorrow.
  await change({ photoable: 1, nodate: '2026-03-10,2026-03-20', times: EARLIER })
  expect(await Promise.all(['2026-03-10', '2026-03-11', '2026-03-20', '2026-03-21'].map(timesOn))).toEqual([
    [],
    ['08:00'],
    [],
    ['07:00'],
  ])
  expect((await punch('17:00')).msg).toBe('不在打卡时间范围内')
  demo.school.clock.set('2026-03-18 17:05')
  // The photo is required today, although the new times aren't in force yet.
  expect((await punch('17:00')).msg).toBe('请拍照打卡')
})

test('a deleted rule keeps its days, and is in no list', async () => {
  await punch()
  const admin = demo.as('admin')
  expect((await admin.post(`${RULES}/delete`, { ids: 1 })).msg).toBe('删除成功，2026-03-19起生效')
  expect([await timesOn('2026-03-17'), await timesOn('2026-03-18'), await timesOn('2026-03-19')]).toEqual([
    ['08:00'],
    ['08:00'],
    [],
  ])
  expect((await demo.as('teacher').get(`${RULES}/view`, { id: 1 })).data.name).toBe(ruleOf().name)
  const { uniquecode } = demo.member('admin')
  const list = (await admin.get(`${RULES}/index`, { uniquecode })).data.rows
  expect(list.map(({ id }: Json) => id)).not.toContain(1)
  expect((await change({ name: '不再有' })).msg).toBe('打卡规则不存在')
  // The teacher is free for another rule again, even though the deleted one still applies today.
  expect((await admin.get(`${RULES}/getMems`)).data).toContain(demo.member('teacher').uniquecode)

  // A member who still has to follow the old rule today can join another one tomorrow.
  const own = demo.member('teacher').uniquecode
  expect((await change({ mems: `${ruleOf(2).mems},${own}` }, 2)).msg).toBe('修改成功，2026-03-19起生效')
  // From tomorrow the teacher is under rule 2, so a third rule is refused with the day and the
  // name of the one in the way.
  const { msg } = await change({ mems: `${ruleOf(3).mems},${own}` }, 3)
  expect(msg).toBe(`${demo.member('teacher').name}在2026-03-19仍按“${ruleOf(2).name}”打卡`)
})

// A start in the past is moved to today. At 12:00 the morning slot is already over, so the rule
// waits until tomorrow.
test.each([
  ['07:30', '2026-03-18', '添加成功', '2026-03-18'],
  ['07:30', '2026-03-02', '添加成功，2026-03-18起生效', '2026-03-18'],
  ['12:00', '2026-03-18', '添加成功，2026-03-19起生效', '2026-03-19'],
])(
  'a rule added at %s with the start %s makes nobody absent for what is over',
  async (time, start, said, first) => {
    demo.school.clock.set(`2026-03-18 ${time}`)
    const { uniquecode } = demo.member('office')
    const fields = { ...ruleOf(), mems: uniquecode, starttime: moment(start) }
    expect((await demo.as('admin').post(`${RULES}/add`, fields)).msg).toBe(said)
    const { ruleFor } = await monthOf()
    const days = ['2026-03-17', '2026-03-18', '2026-03-19'].filter((day) => ruleFor(uniquecode, day).length)
    expect(days[0]).toBe(first)
  },
)
