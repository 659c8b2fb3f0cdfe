/*
 * Checks the time helpers against a frozen clock and a chosen time zone, so that "now" and local
 * midnight are known values. Before each test the clock is set to 5 March 2025, 14:05:09.007 in
 * Shanghai; the calendar group then moves to its own zone and runs once in Shanghai and once in
 * New York. Tables are built while the tests are being collected, before any such hook, and so
 * rely on the zone set at the top. `at` turns a written local time into a stamp and `written`
 * turns a stamp back into text.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { failuresOf } from './odd-input.fixture'
import * as time from './time'

/**
 * Expected texts depend on this zone: 1700000000 is already 15 November 2023 here, but still the
 * 14th in UTC.
 */
const SHANGHAI = 'Asia/Shanghai'
/** A time zone with daylight saving time: 9 March 2025 has 23 hours, 2 November 25. */
const NEW_YORK = 'America/New_York'

// Set it here, since the tables below are created before any test runs.
process.env.TZ = SHANGHAI

/** A Wednesday. */
const NOW = [2025, 2, 5, 14, 5, 9, 7] as const

/**
 * Starts the frozen clock at the same wall-clock time in whichever zone is given, so the moment
 * itself differs between zones.
 */
function liveIn(zone: string): void {
  // The zone has to come first, because `new Date(...NOW)` reads its parts as local time.
  process.env.TZ = zone
  vi.useFakeTimers({ now: new Date(...NOW) })
}

// Also undoes the zone of a test that moved to New York, since `afterEach` restores the timers but
// not the zone.
beforeEach(() => liveIn(SHANGHAI))
afterEach(() => void vi.useRealTimers())

/**
 * Slashes make a date without a clock time local. `new Date('2025-03-05')` would be midnight in
 * UTC, which is 08:00 in Shanghai.
 */
const at = (text: string) => new Date(text.replaceAll('-', '/')).getTime()
/**
 * Drops the milliseconds, and relies on `time.date` itself, so a broken formatter fails these
 * comparisons too.
 */
const written = (stamp: number) => time.date('yy-mm-dd hh:ii:ss', new Date(stamp))

it('the tests really change their zone', () => {
  // The offset is UTC minus local time in minutes: -480 is eight hours ahead, 300 five hours
  // behind.
  expect(new Date(2025, 0, 1).getTimezoneOffset()).toBe(-480)
  liveIn(NEW_YORK)
  expect(new Date(2025, 0, 1).getTimezoneOffset()).toBe(300)
})

// A stamp of 0 has to come back as 0, not `false`, so callers can't test the result for
// truthiness. 1e20 is beyond the 8.64e15 milliseconds a `Date` can hold.
it.each([
  [1700000000, true, 1700000000000],
  ['1700000000', true, 1700000000000],
  [1700000000123, true, 1700000000123],
  [1700000000, false, 1700000000],
  [0, true, 0],
  ['abc', true, false],
  ['2024-01-01', true, false],
  [1e20, true, false],
])('isstamp(%j, %s) is %j', (value, seconds, stamp) => expect(time.isstamp(value, seconds)).toBe(stamp))

// Full-width dashes and colons become plain ones. Only a lone year is filled up to 1 January; a
// year with a month stays without a day.
it.each([
  ['2024-3-5', '2024/3/5'],
  ['2024——03——05 08：30', '2024/03/05 08:30'],
  ['2024/03', '2024-03'],
  ['2024', '2024/1/1'],
  ['明天', ''],
  [20240305, ''],
])('getDatestr(%j) is %j', (text, result) => expect(time.getDatestr(text)).toBe(result))

it('isdatestr wants a written date', () => {
  const texts = [
    '2024-03-05',
    '2024/3',
    '2024-03-05 08:30',
    '2024',
    '2024-03-05 08：30',
    '2024-13-01',
    new Date(),
  ]
  expect(texts.map(time.isdatestr)).toEqual([true, true, true, false, false, false, false])
})

// Each row starts with a whole argument list. Months count from 1 in an object but from 0 as
// separate arguments, so 2 and 1 both mean February. Unreadable input gives the current time. With
// `false`, 86400 is milliseconds: 86 seconds after the epoch, which was 08:00 in Shanghai.
describe('getDate', () => {
  it.each([
    [[{ year: 2024, month: 2, day: 0, hour: '8' }], '2024-02-01 08:00:00'],
    [['2024-03'], '2024-03-01 00:00:00'],
    [['2024/3/5 8:30'], '2024-03-05 08:30:00'],
    [[at('2024-03-05') / 1000], '2024-03-05 00:00:00'],
    [[2024, 1, 29, 'x', 8], '2024-02-29 08:00:00'],
    [['nothing'], '2025-03-05 14:05:09'],
    [[0], '2025-03-05 14:05:09'],
    [[null], '2025-03-05 14:05:09'],
    [[2024, 'x'], '2025-03-05 14:05:09'],
    [[new Date(NaN)], '2025-03-05 14:05:09'],
    [[86400, false], '1970-01-01 08:01:26'],
  ])('reads %j as %s', (values, result) => {
    // `Reflect.apply` passes on lists of differing length and type, which a typed call wouldn't
    // accept.
    expect(written(Reflect.apply(time.getDate, undefined, values).getTime())).toBe(result)
  })

  it('gives a date back as it is', () => {
    const day = new Date(5)
    // `toBe` compares identity: no copy is made, so changing the result changes the caller's date.
    expect(time.getDate(day)).toBe(day)
  })
})

// This day is a Sunday, the one weekday on which `dayOfWeek` (0) and `week` (7) differ.
it('getDateInfo tells the parts', () => {
  expect(time.getDateInfo('2024-12-29 23:59:58')).toEqual({
    year: 2024,
    month: 12,
    day: 29,
    hour: 23,
    minute: 59,
    second: 58,
    millsecond: 0,
    dayOfWeek: 0,
    week: 7,
    quarter: 4,
  })
})

// A first argument that is itself a time is written in the default format. A lone "2024" is no
// written date but a stamp, 2024 seconds after the epoch, hence 1970. Only the first run of a
// letter is replaced, and its form depends on the longest run in the pattern: "www ww w" gives the
// word once and leaves the rest.
it.each([
  [undefined, undefined, '2025-03-05'],
  [1700000000, undefined, '2023-11-15'],
  ['2024-3-5', undefined, '2024-03-05'],
  ['yy', '2024', '1970'],
  ['m', '2024-05-01', '5'],
  ['mm', '2024-05-01', '05'],
  ['y年m月d日', '2024-05-01', '2024年5月1日'],
  ['yymmdd-hhiiss', '2024-05-01 08:03:09', '20240501-080309'],
  ['NNN', undefined, 'wednesday'],
  ['周NN', '2025-03-09', '周日'],
  ['N', '2025-03-09', '7'],
  ['www ww w', undefined, 'wednesday ww w'],
  ['ww', '2025-03-09', '日'],
  ['A', '2024-05-01 12:30', 'am'],
  ['AA', '2024-05-01 12:30', '上午'],
  ['AA h:ii', '2024-05-01 13:05', '下午 13:05'],
  ['l', undefined, '7'],
  ['ll q', undefined, '07 1'],
  ['t', '2024-02-10', 29],
  ['z', '2024-12-31', 366],
  ['W', '2024-12-30', 53],
  ['', undefined, '2025-03-05'],
  [null, null, '2025-03-05'],
  ['周', undefined, '周'],
])('date(%j, %j) is %j', (format, moment, text) => expect(time.date(format, moment)).toBe(text))

// The third value decides what happens when a month is too short: 31 January plus a month runs
// over to 3 March, or stops at 28 February. A bare weekday stays within the base's week from
// Monday to Sunday, so "Monday" on Sunday the 9th goes back to the 3rd. A date inside the
// expression replaces the base, wherever it stands. Words without meaning and results out of range
// leave the base time.
it.each([
  ['+1 month', '2025-01-31 08:00', false, '2025-03-03 08:00:00'],
  ['+1 month', '2025-01-31 08:00', true, '2025-02-28 08:00:00'],
  ['+1 month', '2024-01-31', true, '2024-02-29 00:00:00'],
  ['-1 month', '2025-01-01', false, '2024-12-01 00:00:00'],
  ['+1 week', '2025-01-31', true, '2025-02-07 00:00:00'],
  ['+1 day +2 hour', '2025-01-31 23:00', false, '2025-02-02 01:00:00'],
  ['-15 minute', '2025-01-01', false, '2024-12-31 23:45:00'],
  ['next week', '2025-03-05 10:00', false, '2025-03-12 10:00:00'],
  ['last friday', '2025-03-05 10:00', false, '2025-02-28 10:00:00'],
  ['Monday', '2025-03-09 10:00', false, '2025-03-03 10:00:00'],
  ['sunday', '2025-03-03 10:00', false, '2025-03-09 10:00:00'],
  ['monday friday', '2025-03-05', false, '2025-03-07 00:00:00'],
  ['23:59:59', '2025-03-05 10:00', false, '2025-03-05 23:59:59'],
  ['00:00', at('2025-03-05 10:00') / 1000, false, '2025-03-05 00:00:00'],
  ['2024-02-28 +1 day', undefined, false, '2024-02-29 00:00:00'],
  ['+1 day 2024-02-28 08:30', undefined, false, '2024-02-29 08:30:00'],
  ['2024/05 08:30', undefined, false, '2024-05-01 08:30:00'],
  ['2024-05-06', '2025-01-01', false, '2024-05-06 00:00:00'],
  ['0 week', undefined, false, '2025-03-05 14:05:09'],
  ['some words', undefined, false, '2025-03-05 14:05:09'],
  ['+99999999999 year', undefined, false, '2025-03-05 14:05:09'],
])('strtotime(%j, %j, %s) is %s', (expression, base, clamp, result) => {
  expect(written(time.strtotime(expression, base, clamp))).toBe(result)
})

it('strtotime keeps the milliseconds of the base only when nothing is asked', () => {
  expect([time.strtotime() % 1000, time.strtotime('0 week') % 1000]).toEqual([7, 0])
})

it('gives unix seconds and the ends of a day', () => {
  const noon = at('2025-03-05 12:00')
  // The 600 milliseconds round up to the next second. In the second call, noon is only the base
  // whose clock time gets replaced.
  expect([
    time.getUnix(noon + 600),
    time.getUnix('23:59', noon),
    time.getServerUnixTime('2025-03-05'),
  ]).toEqual([noon / 1000 + 1, at('2025-03-05 23:59') / 1000, at('2025-03-05') / 1000])
  expect([time.getUnix(), time.getServerUnixTime(0)]).toEqual([
    Math.round(Date.now() / 1000),
    Math.round(Date.now() / 1000),
  ])
  expect(time.getDays(noon)).toEqual([at('2025-03-05'), at('2025-03-05 23:59:59')])
  // An empty time means today, and `true` asks for seconds instead of milliseconds.
  expect(time.getDays('', true)).toEqual([at('2025-03-05') / 1000, at('2025-03-05 23:59:59') / 1000])
})

it('getTimeDiff rounds down', () => {
  const differences = (['d', 'h', 'm', 's'] as const).map((unit) =>
    time.getTimeDiff('2025-03-05', '2025-03-05 12:00:30', unit),
  )
  // The second time is subtracted from the first, giving -43230 seconds. That is -12.008 hours,
  // and rounding down makes it -13, where cutting off the decimals would give -12.
  expect(differences).toEqual([-1, -13, -721, -43230])
})

// The largest unit in the pattern takes the whole rest: 3661 seconds as "mm:ss" are 61 minutes and
// 1 second. The third argument is either the number of decimals or the flag that drops leading
// zeros and empty units; after a flag, the decimals come fourth, and `true` there means the value
// is in milliseconds.
it.each<[unknown, Parameters<typeof time.format>, string]>([
  ['a clock', [3661], '01:01:01'],
  ['minutes beyond the hour', [3661, 'mm:ss'], '61:01'],
  ['hours beyond the day', [90000, 'hh:mm'], '25:00'],
  ['days', [93784, 'dd天hh时mm分ss秒'], '01天02时03分04秒'],
  ['decimals', [5400, 'h', 2], '1.50'],
  ['decimals behind a flag', [5400, 'h小时m', false, 1], '1.5小时m'],
  ['a negative time', [-5], '-00:00:05'],
  ['milliseconds', [1234, 's.l', false, true], '1.234'],
  ['no zeros in front', [330, 'hh:mm:ss', true], '5:30'],
  ['no empty units', [3660, 'd天h时m分', true], '1时1分'],
  ['nothing', [30, 'd天h时m分', true], ''],
  ['a last zero', [0, 'hh:mm:ss', true], '00'],
  ['leading digits', ['65秒', 'mm:ss'], '01:05'],
  ['null', [null], ''],
  ['no value', [undefined], '00:00:00'],
  ['an empty pattern', [5, ''], '00:00:05'],
])('format writes %s', (_, values, text) => expect(time.format(...values)).toBe(text))

it('formatTime is short below an hour', () => {
  // The arrow function keeps `map` from passing its index as the second argument, which changes
  // the form, as the last check shows.
  expect([59, 3600, '75.9', -3, 'x'].map((seconds) => time.formatTime(seconds))).toEqual([
    '00:59',
    '1:00:00',
    '01:15',
    '00:00',
    '00:00',
  ])
  expect(time.formatTime(59, false)).toBe('0:00:59')
})

// Measured from 14:05:09: 13:58:00 is 7 full minutes ago, and 13:53, 12 minutes ago, is shown as a
// clock time. Sunday the 9th still belongs to the current week, while Sunday the 2nd belongs to
// the week before and gets a date.
it.each([
  ['2025-03-05 14:01:09', '刚刚'],
  ['2025-03-05 18:00', '刚刚'],
  ['2025-03-05 13:58:00', '7分钟前'],
  ['2025-03-05 13:53', '13:53'],
  ['2025-03-04 23:00', '昨天 23:00'],
  ['2025-03-04 00:00', '星期二 00:00'],
  ['2025-03-03 08:00', '星期一 08:00'],
  ['2025-03-09 08:00', '星期日 08:00'],
  ['2025-03-02 08:00', '03月02日 08:00'],
  ['2024-12-31 08:00', '2024年12月31日 08:00'],
])('getMessageTime of %s is %s', (moment, text) => {
  expect(time.getMessageTime(at(moment))).toBe(text)
  expect(time.getMessageTime(at(moment) / 1000)).toBe(text)
})

it('getMessageTime takes another word, and no other time values', () => {
  // The same argument replaces the word for yesterday or the prefix of the weekday, depending on
  // the moment.
  expect(time.getMessageTime(at('2025-03-04 23:00'), '昨日')).toBe('昨日 23:00')
  expect(time.getMessageTime(at('2025-03-03 08:00'), '周')).toBe('周一 08:00')
  expect(['', null, '2025-03-04', 0].map((value) => time.getMessageTime(value))).toEqual(['', '', '', ''])
})

// Only 5 and 6 are neighbouring hours with different names, so the other borders between parts of
// the day aren't fixed exactly here.
it('getTimeSplit names the part of the day', () => {
  const hours = [0, 5, 6, 9, 12, 14, 17, 19, 22, 23]
  expect(hours.map((hour) => time.getTimeSplit(new Date(2025, 0, 1, hour)))).toEqual([
    '凌晨',
    '凌晨',
    '早上',
    '上午',
    '中午',
    '下午',
    '傍晚',
    '晚上',
    '夜里',
    '夜里',
  ])
})

describe.each([SHANGHAI, NEW_YORK])('the calendar in %s', (zone) => {
  // Runs after the outer `beforeEach` and so overrides its zone.
  beforeEach(() => liveIn(zone))

  it('knows the weeks of a year', () => {
    // 30 December 2024 is in week 53 of 2024, although the same Monday opens week 1 of 2025.
    expect(
      ['2025-01-01', '2024-12-30', '2024-01-01', '2025-03-09'].map((day) => time.getWeekIndex(day)),
    ).toEqual([1, 53, 1, 10])
    expect(time.getWeekTotal('2024-06-01')).toBe(53)
    expect([time.getWeekFirst('2025-03-09'), time.getWeekFirst('2025-03-09', true)]).toEqual([
      '2025-03-03',
      '2025-03-09',
    ])
    expect(time.getWeekFirstLast(2025)).toEqual(['2024-12-30', '2025-01-05'])
    expect(time.getWeekFirstLast(2025, 2, true)).toEqual(['2025-01-05', '2025-01-11'])
    // "fullWeek" starts with the first week lying wholly in the year, here from 6 January;
    // "firstDay" counts blocks of seven days from 1 January, so block 2 starts on the 8th.
    expect(time.getWeekFirstLast(2025, 1, false, 'fullWeek')).toEqual(['2025-01-06', '2025-01-12'])
    expect(time.getWeekFirstLast('2025', 2, false, 'firstDay')).toEqual(['2025-01-08', '2025-01-14'])
    const weeks = time.getWeeks(2025)
    expect([weeks.length, weeks[0][0], weeks[52][6]]).toEqual([53, '2024-12-30', '2026-01-04'])
  })

  it('lists the days of a week, over changing clocks and New Year', () => {
    const week = [
      '2025-03-03',
      '2025-03-04',
      '2025-03-05',
      '2025-03-06',
      '2025-03-07',
      '2025-03-08',
      '2025-03-09',
    ]
    expect(time.getWeek()).toEqual(week)
    expect(time.getWeek('2025-03-12', 'yy-mm-dd', -1)).toEqual(week)
    expect(time.getWeek('2025-10-30', 'dd')).toEqual(['27', '28', '29', '30', '31', '01', '02'])
    // A negative number in place of the time counts weeks back from now.
    expect(time.getWeek(-1, 'mm-dd')[0]).toBe('02-24')
    expect(time.getWeek('2024-12-30', 'mm-dd', 1)[0]).toBe('01-06')
    // Days 32 and 33 of October overflow to 1 and 2 November. In New York, going back 7 times 24
    // hours from 3 November would end at 01:00 on 27 October, not at midnight.
    expect(time.getWeek('2025-11-03', '', -1)).toEqual(
      [27, 28, 29, 30, 31, 32, 33].map((day) => new Date(2025, 9, day).getTime()),
    )
    // The end is exclusive. The 9th has 23 hours in New York, so a fixed 24 hours would wrongly
    // take in midnight of the 10th.
    expect(
      ['2025-03-09 23:59:59', '2025-03-10', '2025-03-02'].map((day) => time.getWeek('', '', 0, day)),
    ).toEqual([true, false, false])
  })

  it('lists the days of a month, over changing clocks and New Year', () => {
    for (const [month, days] of [
      ['2025-03', 31],
      ['2025-11', 30],
      ['2024-02', 29],
    ] as const) {
      const listed = time.getMonth(month, 'yy-mm-d')
      expect(listed).toEqual(Array.from({ length: days }, (_, day) => `${month}-${day + 1}`))
    }
    // The offset is applied to the first of the month; from the 30th, three months on would
    // overflow February into March.
    expect(time.getMonth('2024-11-30', 'yy-mm', 3)[0]).toBe('2025-02')
    expect(time.getMonth('2025-02-10', 'yy-mm', -4)[0]).toBe('2024-10')
    expect(time.getMonth(-3, 'yy-mm')[0]).toBe('2024-12')
    expect([time.getMonth('', '', 0, '2025-03-31 23:59'), time.getMonth('', '', 0, '2025-04-01')]).toEqual([
      true,
      false,
    ])
    expect(time.getMonths(2025).map((month) => month.length)).toEqual([
      31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31,
    ])
  })

  it('moves by days of 23 and 25 hours', () => {
    // Only 23 hours pass in New York here, and 169 in the week below: calendar days are moved, not
    // hours.
    expect(written(time.strtotime('+1 day', '2025-03-08 12:00'))).toBe('2025-03-09 12:00:00')
    expect(written(time.strtotime('-1 week', '2025-11-05 12:00'))).toBe('2025-10-29 12:00:00')
    expect(time.getDays('2025-11-02').map(written)).toEqual(['2025-11-02 00:00:00', '2025-11-02 23:59:59'])
    expect(time.date('z', '2025-12-31')).toBe(365)
  })

  it('lists the weeks that cover a month', () => {
    // 1 June 2025 is a Sunday, so 6 days of May come first: 36 days need 6 weeks. February 2021
    // starts on a Monday and fills exactly 4.
    const june = time.getMonth('2025-06', 'mm-dd', 0, 'week')
    expect([june.length, june[0][0], june[5][6]]).toEqual([6, '05-26', '07-06'])
    expect(time.getMonth('2021-02', 'dd', 0, 'week')).toHaveLength(4)
  })

  it('counts the days of months and years', () => {
    // Months outside 1 to 12 run into the neighbouring years: 14 is February 2025, 0 is December
    // 2023.
    const months = [2, 14, 0, '3'].map((month) => time.getMonthDays(2024, month))
    expect([...months, time.getMonthDays(1900, 2)]).toEqual([29, 28, 31, 31, 28])
    // With a day, the result is its number in the year: 304 days before November plus 3 make 307.
    expect([time.getMonthDays(), time.getMonthDays(2024, 12, 31), time.getMonthDays(2025, 11, 3)]).toEqual([
      31, 366, 307,
    ])
  })
})

it('knows the quarters', () => {
  expect(time.getQuarter('2025-08-01')).toEqual({ value: 3, text: '三季度', start: '07-01', end: '09-30' })
  expect(time.getQuarter().map((quarter) => quarter.text)).toEqual(['一季度', '二季度', '三季度', '四季度'])
})

it('adds and removes zeros', () => {
  // The type matters as well: "00" becomes the number 0, "07" the text "7", and 12 stays a number.
  expect([0, 7, '07', 12, '0'].map(time.addZero)).toEqual(['00', '07', '07', '12', '00'])
  expect(['07', '00', 12, '10'].map(time.removeZero)).toEqual(['7', 0, 12, '10'])
})

it('waits, and makes unique ids', async () => {
  const handler = vi.fn()
  time.timeout(handler)
  expect([time.timeout(null), time.timeout(handler, 0)]).toEqual([undefined, undefined])
  // The promise has to exist before the clock is advanced and be awaited afterwards; awaited at
  // once, it would never settle, as the fake clock doesn't move by itself.
  const slept = time.sleep(200)
  vi.advanceTimersByTime(200)
  await slept
  expect(handler).toHaveBeenCalledOnce()
  // Matches only because the clock stands still between making the id and reading `Date.now()`.
  expect(time.uniqueId()).toMatch(new RegExp(`^${Date.now()}\\d{3}$`))
})

it('no helper throws, whatever it gets', () => {
  vi.useRealTimers()
  // Only `setTimeout` stays fake, so timers started by the helpers don't fire on their own, while
  // dates come from the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  expect(failuresOf(time)).toEqual([])
})
