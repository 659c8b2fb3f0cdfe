/*
 * Checks countdown texts, reminder flags and sorting against a fixed time, so that the results
 * don't depend on the day of the run.
 */
import { expect, it } from 'vitest'
import { endText, remaining, sorted, type CountDay } from './countday'

/**
 * Months count from 0, so this is 2 March 2026 at 01:00 local time, in seconds.
 */
const NOW = new Date(2026, 2, 2, 1).getTime() / 1000
const USUAL = { type: 2, classids: '', gradeids: '', title: '', timeunit: 1, remind: 0, info: '', top: 0 }
const day = (endtime: string, more: Partial<CountDay> = {}): CountDay => ({ ...USUAL, endtime, ...more })

// The second row counts days: its 18:00 is dropped, and the end is midnight, an hour before NOW.
it.each([
  [day('2026-03-04'), '01天23时00分00秒', 1, false],
  [day('2026-03-02 18:00'), '0天', 0, true],
  [day('2026-03-09', { remind: 4 }), '06天23时00分00秒', 6, true],
  [day('2026-03-10', { remind: 4 }), '07天23时00分00秒', 7, false],
  [day('2026-03-02 01:14', { timeunit: 0, remind: 1 }), '00天00时14分00秒', 0, true],
  [day('2026-03-02 01:14', { timeunit: 0, remind: 9 }), '00天00时14分00秒', 0, false],
])('counts down to $endtime', (row, duration, days, remindFlag) => {
  expect(remaining(row, NOW)).toMatchObject({ duration, days, remindFlag })
})

// Compared as text, "100" would come before "99"; the remaining seconds give the right order.
it('sorts pinned ones first, and 99 days before 100', () => {
  const rows = [day('2026-06-11'), day('2026-06-10'), day('2027-01-01', { top: '1' })]
  expect(sorted(rows, NOW).map(endText)).toEqual(['2027-01-01', '2026-06-10', '2026-06-11'])
})
