import { afterEach, expect, test, vi } from 'vitest'
import { calcClockIndex, slotsOf, toPunch, type Punch } from '@/common/clock-in'
import { api } from '@/lib/api'
import { getUnix } from '@/lib/time'
import { analyzeAttendance, pastDates } from './analysis'
import { dateTitle, encode, moved, PERIOD } from './period'
import { punchQuestion } from './punch'
import { countOf, emptyReport, getArcData, loadReport } from './statistics'
import { STATUS } from './status'

afterEach(() => vi.useRealTimers())

const times = [
  {
    ontime: '08:00',
    onstart: '07:00',
    onend: '09:00',
    downtime: '17:00',
    downstart: '16:00',
    downend: '18:00',
  },
]
const week = { typeIndex: PERIOD.week, currentDay: '', curWeekStart: '2024-03-04', curMonth: '2024-01' }
const punch = (day: number, clockinfo = '08:00', fields = {}): Punch => ({
  id: day,
  clockinid: '1',
  uniquecode: 'usr1',
  clockinfo,
  clocktype: clockinfo === '08:00' ? 1 : 2,
  clocktime: getUnix(`2024-03-0${day} ${clockinfo}`),
  status: 1,
  maketype: 0,
  ...fields,
})

test.each([
  ['06:30', [], 0],
  ['08:59', [], 0],
  ['09:00', [], 1],
  ['18:00', [], -1],
  ['08:15', ['08:00'], 1],
  ['08:15', ['08:05'], 0],
  ['16:30', ['08:00', '17:00'], -1],
])('the slot at %s after %j', (now, made, index) => {
  expect(
    calcClockIndex(
      slotsOf(
        times,
        made.map((time) => punch(4, time)),
      ),
      now,
    ),
  ).toBe(index)
})

test('only a punch before its time is called early, with the slot that it is for', () => {
  expect(punchQuestion('in', '下班', '17:00', '16:59')).toEqual(['未到打卡时间，是否提前打卡?', '下班 17:00'])
  expect(punchQuestion('in', '下班', '17:00', '17:00')).toEqual(['确认打卡'])
  expect(punchQuestion('out', '下班', '17:00', '16:59')).toEqual(['外勤打卡?'])
})

test('weeks and months are encoded and moved', () => {
  const [monday, sunday] = [getUnix('2024-03-04'), getUnix('2024-03-10')]
  expect(encode(week)).toEqual({
    clocktime: `${monday}#${sunday}`,
    starttime: monday,
    endtime: sunday + 86399,
  })
  expect(dateTitle(moved(week, '-1')).join('')).toBe('2024年02月26日-03月03日')
  const february = moved({ ...week, typeIndex: PERIOD.month }, '+1')
  expect(encode(february).clocktime).toBe(`${getUnix('2024-02-01')}#${getUnix('2024-03-01') - 1}`)
})

test('a day is absent or has missing punches, never both', () => {
  const dates = [{ id: 1, clocktime: ['2024-03-04', '2024-03-05', '2024-03-06'] }, { id: 2 }]
  const punches = [
    punch(4),
    punch(4, '17:00', { clocktype: 1 }),
    punch(5),
    punch(6, '08:00', { clockinid: 2 }),
  ]
  const rules = [{ id: 1, mems: 'usr1,usr1', times }]
  const missing = [{ period: '08:00-17:00', clocktype: 2, clockinfo: '17:00' }]
  expect(analyzeAttendance(dates, rules, punches)).toEqual({
    absenceRecords: [{ uniquecode: 'usr1', dates: ['2024-03-06'] }],
    missingRecords: [{ uniquecode: 'usr1', data: [{ id: 1, date: '2024-03-05', missing }] }],
  })
  expect(analyzeAttendance(dates, rules, punches, true).missingRecords[0].data).toHaveLength(2)
  vi.setSystemTime('2024-03-05T23:00')
  expect([false, true].map((withToday) => pastDates(dates, withToday)[0].clocktime?.length)).toEqual([1, 2])
})

test('counts and the rate', () => {
  const out = [
    punch(7, '08:00', { status: 5, maketype: 2 }),
    toPunch(punch(8, '08:00', { status: '2', maketype: '2' })),
  ]
  const report = {
    ...emptyReport(),
    clockinfoList: [
      punch(4),
      punch(4, '17:00'),
      punch(5),
      punch(6),
      ...out,
      punch(9, '08:00', { status: 4 }),
    ],
  }
  expect([countOf(report, STATUS.out), countOf(report, STATUS.late)]).toEqual([2, 1])
  expect(getArcData(report, week)).toMatchObject({ title: '5天', data: { series: [{ data: '0.71' }] } })
  expect(getArcData(emptyReport(), week)).toMatchObject({ title: '-', data: { series: [{ data: 0 }] } })
})

// The second rule contains the settings from before a change.
test.each([
  [200, 200, 1],
  [200, 500, 0],
  [500, 200, 0],
])(
  'with status %i for the rules and %i for the punches, %i days are absent',
  async (rules, status, absent) => {
    const rows = [2, 1].map((id) => ({ id, times }))
    vi.spyOn(api, 'clockinIndex').mockResolvedValue({ status: rules, data: { rows } })
    vi.spyOn(api, 'clockinfoIndex').mockResolvedValue({ status, data: { rows: [] } })
    vi.spyOn(api, 'clockinGetClocktime').mockImplementation((query) =>
      Promise.resolve({
        status: 200,
        data: Reflect.get(query ?? {}, 'ids') === '2,1' ? [{ id: 1, clocktime: ['2024-03-04'] }] : [],
      }),
    )
    let last = emptyReport()
    for await (last of loadReport({ kind: 'own', uniquecode: 'usr1' }, week));
    expect([countOf(last, STATUS.absent), !last.hasFailed]).toEqual([absent, absent > 0])
  },
)
