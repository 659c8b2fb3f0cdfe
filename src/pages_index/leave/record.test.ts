import { afterEach, describe, expect, it, vi } from 'vitest'
import { readAnnex, writeAnnex } from './annex'
import { getDuration, getDurationtime, getTimetxt, lengthText } from './duration'
import { getResume } from './leave'
import { getEndtime, getItemData, type LeaveRecord } from './record'
import { getTemperatureArr, withoutReport } from './temperature'
import { aboutLeave, getSendResult, getStatus, tagsOf } from './texts'

const HOUR = 3600
const DAY = 24 * HOUR
const START = 1_772_409_600

afterEach(() => vi.useRealTimers())

describe('lengths', () => {
  it.each([
    ['3.0d', '3天', '3天', 3 * DAY],
    ['0.5d', '0天5时', '5时', 5 * HOUR],
    ['2.5h', '2时5分', '2时5分', 7500],
    ['2.30h', '2时30分', '2时30分', 9000],
    ['0.30h', '0时30分', '0时30分', 1800],
    ['1.2.30d', '1天2时30分', '1天2时30分', DAY + 9000],
  ])('%s', (code, text, shown, seconds) => {
    expect(getDuration(code)).toEqual([text, ''])
    expect(getTimetxt(text)).toBe(shown)
    expect(getDurationtime(code, code)).toBe(seconds)
  })

  it('reads a not-counted part in the unit of its length', () => {
    expect(getDurationtime('2.5d', '1.12')).toBe(129_600)
    expect(getDuration('4.0h', '2.30')).toEqual(['4时', '2时30分'])
    expect(getDuration('4', '1')).toEqual([])
  })

  it.each([
    [DAY, '1天'],
    [-660, '11分'],
    [10 * HOUR, '10时'],
    [DAY + 1200, '1天20分'],
    [10 * DAY + 20 * HOUR, '10天20时'],
  ])('%i seconds read %s', (seconds, text) => expect(lengthText(seconds)).toBe(text))
})

describe('the time taken or overdue', () => {
  const leave = { status: 2, duration: '1.0d', start_time: START, end_time: START + DAY }
  const withRest = { durationno: '1', end_time: START + 2 * DAY }
  const extended = { duration2: '2.0h', end_time2: START + DAY + 2 * HOUR }

  it.each<[string, LeaveRecord, number, number]>([
    ['599 s late', {}, DAY + 599, DAY],
    ['601 s late', {}, DAY + 601, -601],
    ['not approved', { status: 1 }, 9 * DAY, 0],
    ['ended in its first minute', { back_time: START + 59 }, 0, 0],
    ['ended after 40 s', { start_time: START + 30, back_time: START + 70 }, 0, 60],
    ['ended after 70 s', { back_time: START + 70 }, 0, 70],
    ['ended before its start', { back_time: START - HOUR }, 0, DAY],
    ['ended within the rest day', { ...withRest, back_time: START + 36 * HOUR }, 0, DAY],
    ['ended after the rest day', { ...withRest, back_time: START + 50 * HOUR }, 0, -2 * HOUR],
    ['longer than it counts', { end_time: START + 2 * DAY, back_time: START + 30 * HOUR }, 0, -6 * HOUR],
    ['extension approved', { ...extended, status2: '2' }, DAY + HOUR, DAY + 2 * HOUR],
    ['extension pending', { ...extended, status2: 0 }, DAY + HOUR, -HOUR],
  ])('%s', (_name, fields, elapsed, expected) => {
    vi.setSystemTime((START + elapsed) * 1000)
    expect(getEndtime({ ...leave, ...fields })).toBe(expected)
  })

  it('allows an extension up to exactly seven days overdue', () => {
    const offers = (late: number) => {
      vi.setSystemTime((START + DAY + late) * 1000)
      return getResume(getItemData(leave))
    }
    expect([offers(604_800), offers(604_801)]).toEqual([true, false])
  })
})

describe('a row', () => {
  it('is the same when prepared twice', () => {
    const row = getItemData({
      status: '2',
      status2: '0',
      duration: '0.5d',
      duration2: '1.0d',
      approver: '[{"id":7,"name":"班主任林"}]',
      annex: `image|/a.png|${START}|`,
    })
    expect(row).toMatchObject({ levelstatus: 0, durationtext: '0天5时', approver: [{ id: '7', result: 0 }] })
    expect(getItemData(row)).toMatchObject({ ...row, endtime: expect.any(Number) })
  })

  it('bears broken lists and unknown values', () => {
    expect(getItemData({ approver: '[{"id', ccer: '{}' })).toMatchObject({
      approver: [],
      ccer: [],
      annex: [],
    })
    expect(getStatus(9, 'text')).toBe('')
    const refusals = ['门卫田', '宿管'].map((name) => getSendResult({ id: '1', name, result: -1 }, 'text'))
    expect(refusals).toEqual(['拒绝放行', ''])
  })

  it('is named in a question, which tells the gate when it is for a later day', () => {
    const leave = { name: '陆子墨', duration: '1.0d', start_time: Math.floor(Date.now() / 1000) }
    const later = getItemData({ ...leave, start_time: leave.start_time + 2 * 86_400, duration2: '2.0d' })
    expect(aboutLeave(getItemData(leave), true)).toBe('陆子墨 请假1天')
    expect(aboutLeave(later)).toBe('陆子墨 续假2天')
    expect(aboutLeave(later, true)).toMatch(/^陆子墨 请假1天\n不是今天，.+ 开始$/)
  })

  it('is tagged as revoked in every list', () => {
    const views = ['leave', 'approver', 'ccer'] as const
    expect(views.map((view) => tagsOf(getItemData({ status: 3 }), view).length)).toEqual([1, 1, 1])
  })
})

it('keeps the first temperature apart from the reports', () => {
  expect(getTemperatureArr({ temperature: '5|37.1' })).toBe('')
  expect(getTemperatureArr({ temperature: ',5|37.1' }, true)).toEqual([['5', '37.1']])
  const logs = [',5|37', '37.6,5|37', '37.6,5|37,5|37,6|38']
  expect(logs.map((temperature) => withoutReport({ temperature }, ['5', '37']))).toEqual([
    '',
    '37.6',
    '37.6,5|37,6|38',
  ])
})

it('keeps empty attachment fields in place and separators out of names', () => {
  vi.setSystemTime(START * 1000)
  const stored = readAnnex('|/a.png||,image||5|丢失')
  expect(stored).toEqual([{ type: '', url: '/a.png', time: '', timestr: '' }])
  const picked = [{ type: 'pdf', url: '/b.pdf', name: '病历,第1|2页' }, { type: 'image' }]
  expect(writeAnnex([...stored, ...picked])).toBe(`|/a.png||,pdf|/b.pdf|${START}|病历，第1｜2页`)
})
