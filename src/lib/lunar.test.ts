// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lunarConverter, type DayRecord } from './lunar'
import { serviceClock } from './service-clock'

/**
 * These functions are taken off the object and called on their own, which works because none of
 * them uses `this`.
 */
const { solar2lunar, lunar2solar, formatDate } = lunarConverter

// Dates built from local parts, here and in `solar2lunar`, fall in this zone. It is set after the
// imports have run, which doesn't affect the month table, as `dayNumber` counts in UTC.
process.env.TZ = 'Asia/Shanghai'
// Today is Tuesday, 5 March 2024. The expected values for missing date parts, `isToday` and its
// siblings depend on it.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 2, 5, 14) }))
afterEach(() => void vi.useRealTimers())

/** The record for a date. Fails the test if there is none. */
function day(date: string): DayRecord {
  // The parts stay text, since `solar2lunar` parses them in base 10, so '08' becomes 8. The cast
  // is needed because `split` returns an array of unknown length.
  const record = solar2lunar(...(date.split('-') as [string, string, string]))
  if (record === -1) throw new Error(`${date} has no day`)
  return record
}

const lunarText = ({ IMonthCn, IDayCn }: DayRecord) => IMonthCn + IDayCn
/**
 * -1 is passed through, because `formatDate` would take it for a year and fill in today's month
 * and day.
 */
const solarText = (record: DayRecord | -1) => (record === -1 ? -1 : formatDate(record, '-'))

// Both lists come from another source than the table under test: a browser's own Chinese calendar.
const NEW_YEARS = `
  0131 0219 0208 0129 0216 0204 0125 0213 0202 0122 0210 0130 0218 0206 0126 0214 0203 0123 0211 0201 0220
  0208 0128 0216 0205 0124 0213 0202 0123 0210 0130 0217 0206 0126 0214 0204 0124 0211 0131 0219 0208 0127
  0215 0205 0125 0213 0202 0122 0210 0129 0217 0206 0127 0214 0203 0124 0212 0131 0218 0208 0128 0215 0205
  0125 0213 0202 0121 0209 0130 0217 0206 0127 0215 0203 0123 0211 0131 0218 0207 0128 0216 0205 0125 0213
  0202 0220 0209 0129 0217 0206 0127 0215 0204 0123 0210 0131 0219 0207 0128 0216 0205 0124 0212 0201 0122
  0209 0129 0218 0207 0126 0214 0203 0123 0210 0131 0219 0208 0128 0216 0205 0125 0212 0201 0122 0210 0129
  0217 0206 0126 0213 0203 0123 0211 0131 0219 0208 0128 0215 0204 0124 0212 0201 0122 0210 0130 0217 0206
  0126 0214 0202 0123 0211 0201 0219 0208 0128 0215 0204 0124 0212 0202 0121 0209 0129 0217 0205 0126 0214
  0203 0123 0211 0131 0219 0207 0127 0215 0205 0124 0212 0202 0122 0209 0129 0217 0206 0126 0214 0203 0124
  0210 0130 0218 0207 0127 0215 0205 0125 0212 0201 0121 0209
`
/**
 * Each entry is a year and the month that its leap month repeats, so 2033-11 has a second month
 * 11. Years without a leap month are absent.
 */
const LEAP_MONTHS = `
  1900-8 1903-5 1906-4 1909-2 1911-6 1914-5 1917-2 1919-7 1922-5 1925-4 1928-2 1930-6 1933-5 1936-3 1938-7
  1941-6 1944-4 1947-2 1949-7 1952-5 1955-3 1957-8 1960-6 1963-4 1966-3 1968-7 1971-5 1974-4 1976-8 1979-6
  1982-4 1984-10 1987-6 1990-5 1993-3 1995-8 1998-5 2001-4 2004-2 2006-7 2009-5 2012-4 2014-9 2017-6
  2020-4 2023-2 2025-6 2028-5 2031-3 2033-11 2036-6 2039-5 2042-2 2044-7 2047-5 2050-3 2052-8 2055-6
  2058-4 2061-3 2063-7 2066-5 2069-4 2071-8 2074-6 2077-4 2080-3 2082-7 2085-5 2088-4 2090-8 2093-6 2096-4
  2099-2
`

it('begins and leaps every year from 1900 to 2100 as the almanacs do', () => {
  const years = Array.from({ length: 201 }, (_, index) => 1900 + index)
  const newYears = years.map((year) => {
    // The 31 candidates run from 21 January to 20 February, as day 51 of January rolls over to 20
    // February. The list above touches both ends, 0121 and 0220.
    const date = Array.from({ length: 31 }, (_, index) => new Date(year, 0, 21 + index)).find((date) => {
      const record = solar2lunar(date)
      return record !== -1 && record.lMonth === 1 && record.lDay === 1
    })
    // An empty separator still counts as one, so 10 February 2024 gives "20240210" and then
    // "0210". If no New Year was found, today's "0305" appears instead and the comparison fails.
    return formatDate(date, '').slice(4)
  })
  expect(newYears).toEqual(NEW_YEARS.trim().split(/\s+/))
  // `leapMonth` returns 0 for a year without a leap month, which the filter drops.
  const leaps = years
    .filter(lunarConverter.leapMonth)
    .map((year) => `${year}-${lunarConverter.leapMonth(year)}`)
  expect(leaps).toEqual(LEAP_MONTHS.trim().split(/\s+/))
})

it('numbers every day of two centuries one after the other', () => {
  // Fake timers make dates slow.
  vi.useRealTimers()
  // This is the first day that has a record, so the loop can start comparing on 1 February.
  let before = day('1900-1-31')
  const faults: string[] = []
  for (let date = new Date(1900, 1, 1); date.getFullYear() <= 2100; date.setDate(date.getDate() + 1)) {
    const record = solar2lunar(date)
    if (record === -1) throw new Error(`no day on ${formatDate(date)}`)
    // A return to day 1 is accepted only after day 29 or later, since lunar months have 29 or 30
    // days. After day 28 it would be a fault.
    const isNewMonth = record.lDay === 1 && before.lDay >= 29
    // The text is stored rather than the date, because the loop keeps changing the same `Date`
    // object.
    if (record.lDay !== before.lDay + 1 && !isNewMonth) faults.push(formatDate(date))
    before = record
  }
  expect(faults).toEqual([])
})

// The years include 1900, where the table starts, 2024 without a leap month, and leap months early
// (2023, 2099) and late (2033) in the year.
it.each([1900, 2023, 2024, 2033, 2099])(
  'finds the first and the last day of each month of %i again',
  (year) => {
    // `lunar2solar` refuses the first month of 1900, so that month is left out.
    const months = Array.from({ length: 12 }, (_, index) => index + 1).filter(
      (month) => year > 1900 || month > 1,
    )
    const days = months.flatMap((month) => [
      [month, 1, false],
      [month, lunarConverter.monthDays(year, month), false],
    ])
    const leap = lunarConverter.leapMonth(year)
    // A leap month has the same number as the month before it, so the third element tells them
    // apart. Its length comes from `leapDays`, as `monthDays` skips leap months.
    const leapDays = leap
      ? [
          [leap, 1, true],
          [leap, lunarConverter.leapDays(year), true],
        ]
      : []
    // `lunar2solar` converts to a Gregorian date and passes that to `solar2lunar`, so getting the
    // same lunar day back tests both directions.
    const found = [...days, ...leapDays].map(([month, day, isLeap]) => {
      const record = lunar2solar(year, Number(month), Number(day), isLeap)
      return record !== -1 && [record.lMonth, record.lDay, record.isLeap]
    })
    expect(found).toEqual([...days, ...leapDays])
  },
)

// The cycles change on different days. On 4 February 2024 a solar term starts the month 丙寅, while
// the year stays 癸卯 until New Year on 10 February.
it.each([
  ['1900-01-31', '正月初一', '庚子', '丁丑', '甲辰', '鼠'],
  ['2024-02-03', '腊月廿四', '癸卯', '乙丑', '丁酉', '兔'],
  ['2024-02-04', '腊月廿五', '癸卯', '丙寅', '戊戌', '兔'],
  ['2024-02-10', '正月初一', '甲辰', '丙寅', '甲辰', '龙'],
  ['2025-07-25', '闰六月初一', '乙巳', '癸未', '乙未', '蛇'],
  ['2033-12-22', '闰冬月初一', '癸丑', '甲子', '丁未', '牛'],
])('%s is %s of the year %s, month %s, day %s, %s', (date, text, gzYear, gzMonth, gzDay, Animal) => {
  expect(lunarText(day(date))).toBe(text)
  expect(day(date)).toMatchObject({ gzYear, gzMonth, gzDay, Animal })
})

// A term's day varies by year: 立春 is on 3 February in 2021 but on 4 February in 1985. The last row
// is a day on which no term begins.
it.each([
  ['2021-02-03', '立春'],
  ['2017-02-03', '立春'],
  ['2025-02-03', '立春'],
  ['1985-02-04', '立春'],
  ['2023-04-05', '清明'],
  ['2008-05-21', '小满'],
  ['2014-03-06', '惊蛰'],
  ['2021-12-21', '冬至'],
  ['2000-03-20', '春分'],
  ['2024-03-06', null],
])('the solar term of %s is %s', (date, term) => expect(day(date).Term).toBe(term))

it('moves the festivals that move', () => {
  const festivals = (date: string) => [day(date).festival, day(date).lunarFestival]
  // 3 February 2024 is day 24 of the last month, so this is day 30, where the festival is listed.
  expect(festivals('2024-02-09')).toEqual([null, '除夕'])
  // The last month of that lunar year had 29 days.
  expect(festivals('2025-01-28')).toEqual([null, '除夕'])
  // The table lists 清明节 under 4-4, but `festivalOn` drops it there unless the term begins that
  // day. In 2023 that is 5 April.
  expect(festivals('2023-04-04')).toEqual([null, null])
  expect(festivals('2023-04-05')).toEqual(['清明节', null])
  expect(festivals('2024-04-04')).toEqual(['清明节', null])
  expect(festivals('2020-10-01')).toEqual(['国庆节', '中秋节'])
  // The second day of a leap month counts like that of the regular month.
  expect(festivals('2023-03-23')).toEqual([null, '龙抬头'])
})

it('takes festivals of a school', () => {
  // The setters merge into the shared tables, so an entry with the same key is replaced and the
  // others stay.
  lunarConverter.setFestival({ '4-4': '校庆', '3-12': '种树日' })
  lunarConverter.setLunarFestival({ '3-3': '上巳节' })
  // A different name on 4-4 is reported as an ordinary fixed festival, and 清明节 still appears on
  // its term, although the table no longer contains it.
  expect(['2023-04-04', '2023-04-05', '2024-03-12'].map((date) => day(date).festival)).toEqual([
    '校庆',
    '清明节',
    '种树日',
  ])
  expect(day('2024-04-11').lunarFestival).toBe('上巳节')
  // The tables belong to the module and outlive this test, so the replaced names are put back.
  lunarConverter.setFestival({ '4-4': '清明节', '3-12': '植树节' })
})

it('refuses what lies outside its years or does not exist', () => {
  // Some of these are one step past a limit: the second day of month 12 of 2100 falls in 2101, and
  // the leap month of 2025 has no day 30. 'soon' parses to NaN, which fails every range check.
  const refused = [
    solar2lunar(1900, 1, 30),
    solar2lunar(1899, 12, 31),
    solar2lunar(2101, 1, 1),
    solar2lunar(2023, 2, 29),
    solar2lunar('soon'),
    lunar2solar(1900, 1, 1),
    lunar2solar(2100, 12, 2),
    lunar2solar(2024, 6, 1, true),
    lunar2solar(2025, 6, 30, true),
    lunar2solar(2024, 13, 1),
    lunar2solar(2024, 1, 0),
    lunarConverter.getTerm(1899, 1),
    lunarConverter.getTerm(2024, 25),
    lunarConverter.getTerm(2024, 0),
    lunarConverter.monthDays(2024, 13),
    lunarConverter.solarDays(2024, 0),
    lunarConverter.toChinaMonth(13),
  ]
  // The set collapses equal results, so a single value other than -1 adds a member and fails the
  // test.
  expect(new Set(refused)).toEqual(new Set([-1]))
  // One day earlier than the refused date above, this is the last day in range.
  expect(solarText(lunar2solar(2100, 12, 1))).toBe('2100-12-31')
})

it('tells the week of a day and how near today is', () => {
  const fields = (date: string) => {
    const { nWeek, tWeek, ncWeek, isToyear, isTomonth, isToweek, isToday } = day(date)
    return [nWeek, tWeek, ncWeek, isToyear, isTomonth, isToweek, isToday]
  }
  expect(fields('2024-03-05')).toEqual([2, 10, '星期二', true, true, true, true])
  expect(fields('2024-03-10')).toEqual([7, 10, '星期日', true, true, true, false])
  expect(fields('2024-03-03')).toEqual([7, 9, '星期日', true, true, false, false])
  // The same day and month a year earlier sets no flag, because `isTomonth` requires the year to
  // match, and `isToweek` and `isToday` require `isTomonth`.
  expect(fields('2023-03-05')).toEqual([7, 10, '星期日', false, false, false, false])
  // Weeks now start on Sunday, so 10 March opens week 11 and 3 March joins today's week 10.
  // `nWeek` remains 7 for Sunday.
  lunarConverter.setSolarWeekFirst('sunday')
  expect(fields('2024-03-10')).toEqual([7, 11, '星期日', true, true, false, false])
  expect(fields('2024-03-03')).toEqual([7, 10, '星期日', true, true, true, false])
  // The setting is shared by all records, so it is put back for later tests.
  lunarConverter.setSolarWeekFirst('monday')
})

it('takes today from the service, as the phone’s clock may be wrong', () => {
  // The service is a day ahead of the faked system clock, so the results show which of the two is
  // used.
  vi.spyOn(serviceClock, 'now').mockReturnValue(new Date(2024, 2, 6).getTime())
  expect([day('2024-03-05').isToday, day('2024-03-06').isToday]).toEqual([false, true])
  expect([solarText(solar2lunar()), formatDate('-')]).toEqual(['2024-03-06', '2024-03-06'])
  // Without this, later tests would still get 6 March as today.
  vi.restoreAllMocks()
})

it('names days, months and star signs', () => {
  // The round tens are exceptions: 10 is 初十 rather than 十十, and 20 and 30 are spelled with 十
  // instead of 廿 and 卅.
  expect([1, 10, 11, 20, 21, 30].map(lunarConverter.toChinaDay)).toEqual([
    '初一',
    '初十',
    '十一',
    '二十',
    '廿一',
    '三十',
  ])
  expect([1, 2, 11, 12].map(lunarConverter.toChinaMonth)).toEqual(['正月', '二月', '冬月', '腊月'])
  // A day before the month's own sign begins belongs to the previous month's sign. For January the
  // index wraps around to December: (1 + 10) % 12 is 11.
  expect(lunarConverter.toAstro(1, 19)).toBe('魔羯座')
  expect(lunarConverter.toAstro(12, 22)).toBe('魔羯座')
  expect(lunarConverter.toAstro(4, 21)).toBe('金牛座')
})

it('writes dates', () => {
  expect(formatDate(day('2024-3-5'), '-')).toBe('2024-03-05')
  expect(formatDate(day('2024-12-25'))).toBe('2024/12/25')
  expect(formatDate(2024, 3, 5)).toBe('2024/03/05')
  // Text parts are kept as given, except that a single digit is padded.
  expect(formatDate('2024', '03', '5', '-')).toBe('2024-03-05')
  expect(formatDate(new Date(2023, 0, 9), ' ')).toBe('2023 01 09')
  expect(formatDate('.')).toBe('2024.03.05')
  // The text that isn't a number is the separator wherever it stands, so month and day are missing
  // here and come from today.
  expect(formatDate(2020, '-')).toBe('2020-03-05')
  expect(formatDate()).toBe('2024/03/05')
  // Only single digits become text; 12 is returned as the number it was.
  expect([7, 12].map(lunarConverter.formatNumber)).toEqual(['07', 12])
})
