/*
 * Follows a reminder run from the time, the rule and the service's replies to its outcome: a
 * punch, a notice, a stored message or nothing. `morning` prepares a working day at 07:50 and
 * starts the run through `clockinIndex`; `moveTo` then plays the phone by handing positions to the
 * callback that `place.watch` received. The remaining tests call the text and range functions
 * directly.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { api } from '@/lib/api'
import { $native } from '@/lib/native'
import { place } from '@/runtime/place'
import { $uStore, state } from '@/store'
import { reminderText } from './clock-assistant'
import { getPolygonCenter, isInRange, wgs84ToGcj02 } from './clock-range'
import { openApp } from './testing'

// `morning` replaces the system date, which would otherwise carry over into the next test.
afterEach(() => vi.useRealTimers())

const FIX = { longitude: 116.404, latitude: 39.915, accuracy: 5 }
/**
 * The centre is `FIX` after conversion, so `circle(0)` lies exactly around the member. Dividing by
 * 111195 turns metres into degrees of latitude: 149 m is about 0.00134.
 */
const circle = (metresNorth: number) => ({
  longitude: 116.410244,
  latitude: 39.916404 + metresNorth / 111195,
  range: 100,
})

test.each([
  [1, '08:00', '07:59', '08:00可打卡!'],
  [1, '08:00', '08:00', '已迟到，08:00未打卡!'],
  [2, '17:30', '17:30', ''],
  [2, '17:30', '17:31', '17:30可打卡!'],
])('slot of kind %i for %s, at %s', (clocktype, time, now, text) => {
  expect(reminderText({ clocktype, time }, now)).toBe(text)
})

test('a fix is converted, and may be 50 m off', () => {
  expect(wgs84ToGcj02(116.404, 39.915, 6)).toEqual([116.410244, 39.916404])
  // This longitude is outside China, so the position comes back unconverted and keeps its seventh
  // decimal.
  expect(wgs84ToGcj02(2.1234567, 48, 6)).toEqual([2.1234567, 48])
  // The range of 100 m plus the tolerance of 50 m puts the limit at 150 m, between the two
  // circles.
  expect([isInRange(FIX, [circle(149)]), isInRange(FIX, [circle(151)])]).toEqual([true, false])
  const square = [0, 0.002].flatMap((longitude) => [0, 0.002].map((latitude) => ({ longitude, latitude })))
  // Each corner is about 111 m from the centre along both axes, so the diagonal is about 157.3 m,
  // cut to 157.
  expect(getPolygonCenter(square)).toEqual({ longitude: '0.001000', latitude: '0.001000', range: 157 })
})

/**
 * Without a zone the text is read as local time, as is the date set in `morning`. The result is in
 * seconds.
 */
const at = (time: string) => Date.parse(`2026-03-18T${time}`) / 1000

async function morning(rule = {}, punchReply: object = { status: 200 }, leaves: object[] = []) {
  vi.setSystemTime('2026-03-18T07:50')
  const notify = vi.fn(async () => {})
  const { app, close } = openApp({ createPushMessage: notify })
  onTestFinished(close)
  $uStore('vuex_user', { clockable: true, userInfo: { uniquecode: 'usr1', school_id: 1 } })
  const times = [{ ontime: '08:00', onstart: '07:00', onend: '09:00', downtime: '17:00' }]
  // `rule` is spread last so that a test can override any field. The times and places are JSON
  // text here, not arrays.
  const rows = [{ id: 1, times: JSON.stringify(times), location: JSON.stringify([circle(0)]), ...rule }]
  vi.spyOn(api, 'clockinIndex').mockResolvedValue({ status: 200, data: { rows } })
  vi.spyOn(api, 'clockinfoIndex').mockResolvedValue({ status: 200, data: { rows: [] } })
  vi.spyOn(api, 'leaveIndex').mockResolvedValue({ status: 200, data: { rows: leaves } })
  vi.spyOn(api, 'clockinGetLocation').mockResolvedValue({
    status: 200,
    data: [{ title: '南门', lng: 1, lat: 2 }],
  })
  // Location must be enabled and permitted; otherwise the run would remind at once and never start
  // a watch.
  vi.spyOn($native.Permission, 'checkSystemEnableLocation').mockReturnValue(true)
  vi.spyOn($native, 'judgePermission').mockResolvedValue({ code: 1 } as never)
  const add = vi.spyOn(api, 'clockinfoAdd').mockResolvedValue(punchReply)
  const stop = vi.fn()
  const watch = vi.spyOn(place, 'watch').mockReturnValue(stop)
  await app.clockinIndex()
  // The callback returns the errand's queue, so awaiting it also waits for the punch and its
  // message. If no watch was started, nothing happens.
  const moveTo = async (fix = FIX) => await watch.mock.lastCall?.[0](fix)
  return { app, notify, add, watch, stop, moveTo }
}

test.each([
  [{ status: 200 }, '08:00已打卡!', 1, 1],
  [{ status: 400, msg: '已打卡' }, '08:00已打卡!', 0, 1],
  [{ status: 400, msg: '不在打卡位置范围内' }, undefined, 0, 0],
  [{}, '08:00可打卡!', 1, 1],
])('a punch answered with %j', async (reply, stored, notices, stops) => {
  const { notify, add, stop, moveTo } = await morning({}, reply)
  // The same position arrives twice, yet only one punch may be sent. After "不在打卡位置范围内" the watch
  // goes on, which is why that row expects no stop.
  await Promise.all([moveTo(), moveTo()])
  expect(add).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ clockinfo: '08:00', address: '南门' }),
  )
  expect(state.vuex_user.clockmessage?.content).toBe(stored)
  expect([notify.mock.calls.length, stop.mock.calls.length]).toEqual([notices, stops])
})

test('a photo rule is only reminded of, once a day', async () => {
  const { app, notify, watch } = await morning({ photoable: 1 })
  await app.clockinIndex()
  // A photo rule can't be punched automatically, so no watch starts. The second run finds its text
  // already stored today and stays silent.
  expect([notify.mock.calls.length, watch.mock.calls.length]).toEqual([1, 0])
})

test.each([
  [{}, 0],
  [{ status: 0 }, 1],
  [{ end_time: at('08:00') }, 1],
  [{ end_time: at('08:00'), status2: 2, end_time2: at('12:00') }, 0],
  [{ memcode: 'usr2' }, 1],
])('with the leave %j, %i reminders', async (fields, notices) => {
  // By default the leave covers 08:00. Ending at 08:00 it no longer does, since the end is
  // exclusive when clocking in, but an approved extension to 12:00 covers it again. The photo rule
  // makes the reminder come without a position.
  const leave = { memcode: 'usr1', status: 2, start_time: at('07:00'), end_time: at('12:00'), ...fields }
  const { notify } = await morning({ photoable: 1 }, undefined, [leave])
  expect(notify).toHaveBeenCalledTimes(notices)
})

test('far away the watch ends without a word', async () => {
  const { notify, add, stop, moveTo } = await morning()
  await moveTo({ ...FIX, latitude: 40 })
  expect([stop, add, notify].map(({ mock }) => mock.calls.length)).toEqual([1, 0, 0])
})

test('with an approximate position it reminds, since the phone may be at school', async () => {
  const { notify, add, moveTo } = await morning()
  // This is almost 4 km away, but with an accuracy of 2000 m the distance proves nothing, so the
  // member is reminded instead of dropped.
  await moveTo({ ...FIX, latitude: 39.95, accuracy: 2000 })
  expect(state.vuex_user.clockmessage?.content).toBe('08:00可打卡!')
  expect([add, notify].map(({ mock }) => mock.calls.length)).toEqual([0, 1])
})

test('a new run and a sign-out each end the watch', async () => {
  const { app, add, stop, moveTo } = await morning()
  await app.clockinIndex()
  expect(stop).toHaveBeenCalledTimes(1)
  app.resetUser()
  expect(stop).toHaveBeenCalledTimes(2)
  // A position that was already on its way when the run ended must not cause a punch.
  await moveTo()
  expect(add).not.toHaveBeenCalled()
})
