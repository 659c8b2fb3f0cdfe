/*
 * Checks the logic behind the visit pages without mounting a component: which tab opens, how a
 * search text becomes a filter, when a visit counts as missed, and how a form turns into a sent
 * record and back into a row. The cases share a fixed time and one minimal visit, which they
 * spread and override.
 */
import { expect, test, vi } from 'vitest'
import { REASONS, reasonsAfter, savedRow, sentRecord } from './add'
import {
  appointmentFilters,
  approvalFilters,
  firstAppointmentTab,
  firstApprovalTab,
  isGateKeeper,
} from './lists'
import { hasNotArrived, toRow } from './record'

/**
 * Months count from 0, so this is 10 March, 09:05 in local time. The expected texts therefore hold
 * in any time zone.
 */
const NOW = new Date(2026, 2, 10, 9, 5).getTime()
const VISIT = { id: 1, name: '魏青', visittype: '55', status: 1 }

test.each([
  [{ id: '5' }, 2, 2],
  [{}, 0, 0],
  [{ msgid: '7', id: '1' }, 1, 1],
  [{ msgid: '7', id: '1', act: 'gate' }, 2, 0],
  [{ msgid: '7', act: 'agree' }, 0, 1],
  [{ msgid: '7', act: 'agree', status: '2' }, 0, 2],
])('%j opens the host’s tab %i and the visitor’s tab %i', (options, host, visitor) => {
  expect([firstApprovalTab(options), firstAppointmentTab(options)]).toEqual([host, visitor])
})

test.each([
  ['138', 'tel', 'recepttel'],
  ['', 'tel', 'recepttel'],
  ['林', 'name_s', 'recept'],
])('"%s" is searched as %s or %s', (text, host, visitor) => {
  expect(approvalFilters(0, text)).toHaveProperty(host, text)
  expect(appointmentFilters(0, text)).toHaveProperty(visitor, text)
})

test('only position 20 alone keeps the gate', () => {
  expect([20, '20', '20,2', undefined].map(isGateKeeper)).toEqual([true, true, false, false])
})

test('an agreed visit is missed from the next day on', () => {
  // `start_time` is in seconds here. Day 10 starts exactly at the midnight that `hasNotArrived`
  // compares with, and as the comparison is strict, that visit isn't missed yet.
  const missed = (day: number, more = {}) =>
    hasNotArrived(toRow({ ...VISIT, start_time: new Date(2026, 2, day).getTime() / 1000, ...more }), NOW)
  expect([missed(9), missed(10), missed(9, { result_time: 5 }), missed(9, { status: 2 })]).toEqual([
    true,
    false,
    false,
    false,
  ])
})

test('the service’s reasons replace the list only when one is new', () => {
  // `toBe` compares identity: without a new reason, the very same array has to come back.
  expect(reasonsAfter(REASONS, [{ value: 53, text: '公务' }])).toBe(REASONS)
  const wider = [REASONS[0], { value: '58', text: '施工' }]
  expect(reasonsAfter(REASONS, wider)).toBe(wider)
})

test('a form is sent with its defaults, and comes back as a row', () => {
  const photos = [{ url: '/a.jpg', name: '正面' }, { url: '/b.jpg' }]
  // Without fake timers this sets only the date, from which the missing `start_time` is filled in.
  vi.setSystemTime(NOW)
  expect(sentRecord({ type: '55', number: '' }, photos)).toEqual({
    status: 0,
    result: 0,
    visittype: '55',
    number: 1,
    start_time: '2026-03-10 09:05',
    photo: 'image|/a.jpg|正面,image|/b.jpg',
  })
  // A time that still shows the stored minute is sent as text, a changed one as a timestamp in
  // milliseconds.
  const stored = toRow({ ...VISIT, start_time: NOW / 1000 })
  const timeSent = (start_time: string) => sentRecord({ start_time }, [], stored).start_time
  expect([timeSent('2026-03-10 09:05'), timeSent('2026-03-11 14:00')]).toEqual([
    '2026-03-10 09:05',
    new Date(2026, 2, 11, 14).getTime(),
  ])
  expect(
    savedRow({ ...VISIT, photo: 'image|/a.jpg|17,image|/b.jpg|18|侧面' }, REASONS, '送书'),
  ).toMatchObject({
    visittype: '拜访(送书)',
    photo: [
      { type: 'image', url: '/a.jpg', time: '17' },
      { url: '/b.jpg', name: '侧面' },
    ],
  })
})
