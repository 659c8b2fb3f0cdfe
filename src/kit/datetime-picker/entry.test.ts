// @vitest-environment node
import { expect, it } from 'vitest'
import { add, change, choose, pickedOf, remove, type Choice } from './choice'
import { boundsOf, columnsOf, fit } from './columns'
import { entryOf, momentOf, namesOf, readMoment, textOf, type Entry } from './entry'

/**
 * Takes months from 1, unlike `Date`. Parts left out give the start of the month or day.
 */
const at = (...parts: [number, number, number?, number?, number?, number?]) => {
  const [year, month, day = 1, hour = 0, minute = 0, second = 0] = parts
  return new Date(year, month - 1, day, hour, minute, second)
}
/** The 31st, a Sunday. */
const NOW = at(2024, 3, 31, 14, 30, 20).getTime()

// What a value leaves out is filled in differently by its form. "2023" for a year is read as
// digits and keeps the rest of NOW, but "2023年" becomes "2023-01" and so 1 January at midnight. An
// entry for February keeps NOW's day, cut from 31 to 29. Weeks give their Sunday and quarters
// their last day, though a full date such as 2024-03-19 stays as it is. Week 60 doesn't exist, so
// week 1 is used, whose Sunday is 7 January.
it.each([
  ['date', '', at(2024, 3, 31, 14, 30, 20)],
  ['date', '2024-02-05', at(2024, 2, 5)],
  ['datetime', '2024/2/5 9：07', at(2024, 2, 5, 9, 7)],
  ['datetime', at(2024, 2, 5, 9, 7), at(2024, 2, 5, 9, 7)],
  ['datetime', at(2024, 2, 5, 9, 7).getTime(), at(2024, 2, 5, 9, 7)],
  ['datetime', String(at(2024, 2, 5, 9, 7).getTime() / 1000), at(2024, 2, 5, 9, 7)],
  ['year-month', '2024年02月', at(2024, 2)],
  ['year-month', '2024-02', at(2024, 2)],
  ['year-month', { year: 2024, month: 2 }, at(2024, 2, 29, 14, 30, 20)],
  ['year', '2023', at(2023, 3, 31, 14, 30, 20)],
  ['year', 2023, at(2023, 3, 31, 14, 30, 20)],
  ['year', '2023年', at(2023, 1)],
  ['hour', '09', at(2024, 3, 31, 9, 30, 20)],
  ['hour', '00', at(2024, 3, 31, 0, 30, 20)],
  ['hour-minute', '09:07', at(2024, 3, 31, 9, 7)],
  ['hour-minute', { hour: 0, minute: 0 }, at(2024, 3, 31, 0, 0, 20)],
  ['time', '00:00:00', at(2024, 3, 31)],
  ['week', '2024年 第12周', at(2024, 3, 24)],
  ['week', '2024-12', at(2024, 3, 24)],
  ['week', '2024-03-19', at(2024, 3, 19)],
  ['week', '2024-60', at(2024, 1, 7)],
  ['quarter', '2023年 二季度', at(2023, 6, 30)],
  ['quarter', '2023-4', at(2023, 12, 31)],
  ['date', 'soon', at(2024, 3, 31, 14, 30, 20)],
])('%s reads %o', (type, value, moment) => {
  expect(readMoment(value, type, NOW)).toEqual(moment)
})

it.each([
  ['year', '2024年'],
  ['year-month', '2024年03月'],
  ['date', '2024-03-05'],
  ['datetime', '2024-03-05 09:07'],
  ['datetime-all', '2024-03-05 09:07:30'],
  ['time', '09:07:30'],
  ['hour', '09'],
  ['hour-minute', '09:07'],
  ['week', '2024年 第10周'],
  ['quarter', '2024年 一季度'],
  ['none of them', '2024-03-05'],
])('%s writes %s, and reads its own words', (type, text) => {
  // A Tuesday in week 10 and the first quarter.
  const moment = at(2024, 3, 5, 9, 7, 30)
  expect(textOf(moment, type)).toBe(text)
  // The moment itself serves as now, so a type without a date, such as "hour", still gets the same
  // day back. For an unknown type `entryOf` keeps all fields, but the text only holds the date, so
  // only that is compared.
  expect(entryOf(readMoment(text, type, moment.getTime()), type)).toMatchObject(
    namesOf(type).length ? entryOf(moment, type) : { year: 2024, month: 3, day: 5 },
  )
})

/**
 * Shortens each wheel to its first and last line. This relies on a wheel having at least one line,
 * which `valuesOf` ensures.
 */
const offered = (entry: Entry, type: string, start: unknown, end: unknown, from?: Entry) =>
  columnsOf(entry, type, boundsOf(start, end, type, NOW), NOW, from).map(
    (items) => `${items[0].text}-${items[items.length - 1].text}`,
  )

// A limit narrows a wheel only while all larger fields equal the limit's. In the second case year
// to hour match the start, so minutes begin at 05, but the end in 2025 doesn't shorten the months
// of 2024. For "hour-minute" the missing date comes from NOW for both entry and start, so 09:40
// applies. 2012 has 54 weeks, because 1 January was a Sunday, alone in week 1, and 31 December a
// Monday.
it.each([
  [{ year: 2024, month: 2, day: 5 }, 'date', '', '', ['1950年-2099年', '01月-12月', '01日-29日']],
  [
    { year: 2024, month: 3, day: 5, hour: 10, minute: 7 },
    'datetime',
    '2024-03-05 10:05',
    '2025-06-01',
    ['2024年-2025年', '03月-12月', '05日-31日', '10时-23时', '05分-59分'],
  ],
  [
    { year: 2025, month: 6, day: 1 },
    'date',
    '2024-03-05',
    '2025-06-10',
    ['2024年-2025年', '01月-06月', '01日-10日'],
  ],
  // The end is before the start.
  [
    { year: 2024, month: 3, day: 5 },
    'date',
    '2024-03-05',
    '2024-02-01',
    ['2024年-2024年', '03月-03月', '05日-05日'],
  ],
  [{ hour: 9, minute: 45 }, 'hour-minute', '09:40', '', ['09时-23时', '40分-59分']],
  [{ year: 2012, week: 1 }, 'week', '', '', ['1950年-2099年', '第1周-第54周']],
  [{ year: 2024, week: 3 }, 'week', '', '2024-03-06', ['1950年-2024年', '第1周-第10周']],
  [{ year: 2024, quarter: 3 }, 'quarter', '2024-05-01', '', ['2024年-2099年', '二季度-四季度']],
])('the wheels at %o of %s between "%s" and "%s"', (entry, type, start, end, columns) => {
  expect(offered(entry, type, start, end)).toEqual(columns)
})

it('the end of a range begins at its start', () => {
  const start = { year: 2024, month: 3, day: 5, hour: 10, minute: 30 }
  expect(offered(start, 'datetime', '', '', start)).toEqual([
    '2024年-2099年',
    '03月-12月',
    '05日-31日',
    '10时-23时',
    '30分-59分',
  ])
  // One day after the start, the hours are free again, though year, month and day still begin at
  // the start.
  expect(offered({ ...start, day: 6 }, 'datetime', '', '', start)[3]).toBe('00时-23时')
  expect(offered({ year: 2024, quarter: 4 }, 'quarter', '', '', { year: 2024, quarter: 4 })[1]).toBe(
    '四季度-四季度',
  )
})

// Week 53 of 2024 holds only 30 and 31 December of that year. Its Sunday is 5 January 2025, so the
// entry turns into week 1 of 2025, unless the latest year is 2024.
it.each([
  ['February has no 31st', { year: 2023, month: 2, day: 31 }, 'date', '', { year: 2023, month: 2, day: 28 }],
  ['May stays May in another year', { year: 2025, month: 5 }, 'year-month', '', { year: 2025, month: 5 }],
  ['not beyond the end', { year: 2025, month: 12 }, 'year-month', '2025-05', { year: 2025, month: 5 }],
  [
    'the last week may be the next year’s first',
    { year: 2024, week: 53 },
    'week',
    '',
    { year: 2025, week: 1 },
  ],
  ['unless that can’t be chosen', { year: 2024, week: 53 }, 'week', '2024-12-31', { year: 2024, week: 53 }],
])('%s', (_name, entry, type, end, fitted) => {
  expect(fit(entry, type, boundsOf('', end, type, NOW), NOW)).toEqual(fitted)
})

const day = (number: number): Entry => ({ year: 2024, month: 3, day: number })
const days = ({ pickerArr }: Pick<Choice, 'pickerArr'>) => pickerArr.map((entry) => entry.day)

it('several days: chosen, changed, refused twice, restored, removed', () => {
  let choice: Choice = { pickerArr: [day(9)], pickerIndex: 0, pickerArrBefore: [] }
  // Merges a successful result into `choice`. A string is the reason for a refusal and changes
  // nothing. Results checked without `go` are not applied.
  const go = (next: Partial<Choice> | string) => {
    if (typeof next !== 'string') choice = { ...choice, ...next }
    return next
  }
  // Offers the 31st as the fresh entry, to whatever `choice` is when it is called.
  const press = () => add(choice, day(31), 'date', false)
  go(press())
  go(change(choice, day(5), 'multi'))
  go(press())
  expect([days(choice), choice.pickerIndex]).toEqual([[9, 5, 31], 2])
  go(change(choice, day(9), 'multi'))
  // The list is now 9, 5, 9. The working entry repeats the first, so adding is refused, whereas
  // with the last argument true the same list gets a fourth entry at index 3.
  expect(press()).toBe('taken')
  expect(add(choice, day(31), 'date', true)).toMatchObject({ pickerIndex: 3 })

  go(choose(choice, 0))
  expect(days(choice)).toEqual([9, 5, 9])
  // With the first entry on the wheels, the change reaches both it and the last one, so 9, 5, 9
  // becomes 5, 5, 5. That repeats the 5 in the middle, so the next press answers "restored", and
  // `pickerArrBefore` still has the old list to go back to.
  go(change(choice, day(5), 'multi'))
  expect(days(choice)).toEqual([5, 5, 5])
  expect(press()).toBe('restored')
  expect(days({ pickerArr: choice.pickerArrBefore })).toEqual([9, 5, 9])
  go({ pickerArr: choice.pickerArrBefore })
  go(change(choice, day(7), 'multi'))
  // The 7th is in no other chosen entry, so this press only moves on to the last entry.
  expect(press()).toEqual({ pickerIndex: 2 })
  // Takes the 5 out from between the two 7s, and the index then points at the last entry.
  go(remove(choice, 1))
  expect([days(choice), choice.pickerIndex]).toEqual([[7, 7], 1])
})

// For several days, the last entry is the working one and stays last in the text, even though the
// 1st is the earliest; `picker` keeps the order it was given. A range uses only the first two
// entries and sorts them, and a single choice uses only the first.
it('what is given back: in order, the working entry last, a day with the time of now', () => {
  const entries = [day(9), day(5), day(1)]
  expect(pickedOf(entries, 'multi', 'date', NOW).text).toEqual(['2024-03-05', '2024-03-09', '2024-03-01'])
  expect(pickedOf(entries, 'multi', 'date', NOW).picker).toEqual(entries)
  expect(pickedOf(entries, 'range', 'date', NOW).picker).toEqual([day(5), day(9)])
  expect(pickedOf(entries, '', 'date', NOW)).toMatchObject({
    timestamp: [at(2024, 3, 9, 14, 30, 20).getTime()],
    text: ['2024-03-09'],
  })
  expect(momentOf({ year: 2024, week: 12 }, 'week', NOW)).toEqual(at(2024, 3, 24))
})
