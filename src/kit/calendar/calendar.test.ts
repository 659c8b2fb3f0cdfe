/*
 * Mounts the calendar with a fixed clock and checks it through its page, its events and its public
 * methods. `open` gathers the events in `told` and returns readers for the title, rows and cells,
 * along with helpers that tap. Most tests act, wait for the next render and then compare what is
 * shown and told. The last ones also call the functions for marks and texts directly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { show } from '../testing'
import { getDaystr, getWeekstr, rowHeight } from './look'
import { addMark, changeMarks, removeMark } from './marks'
import QorCalendar from './qor-calendar.vue'

/** A Tuesday. */
const TODAY = new Date(2024, 2, 5, 9)
/**
 * An event that isn't listed here never gets into `told`.
 */
const EVENTS = ['DayChange', 'Shrink', 'SwiperChange', 'Ready', 'Today', 'Switch', 'Change']

beforeEach(() => void vi.useFakeTimers({ now: TODAY }))
// Pending timers have to run before the real clock returns. Emptying the body lets
// `document.querySelector('.pager')` find the calendar of the current test.
afterEach(() => {
  vi.runOnlyPendingTimers()
  document.body.innerHTML = ''
  vi.useRealTimers()
})

interface SolarDate {
  sYear: number
  sMonth: number
  sDay: number
}
const dateOf = ({ sYear, sMonth, sDay }: SolarDate) => [sYear, sMonth, sDay].join('-')

/**
 * Mounts a calendar and starts recording at once, so `told` begins with `Ready`. Many tests skip
 * that entry with `slice(1)`.
 */
function open(props: Record<string, unknown> = {}) {
  /** The events with their arguments. Days are converted to dates. */
  const told: unknown[][] = []
  // Shortens the arguments to what the tests compare: the mode for `SwiperChange`, date and mode
  // if there is a `day`, a date for a bare day, and anything else unchanged, such as 'week' from
  // `Shrink`.
  const tell = (name: string) => (value: { day?: SolarDate; mode?: string } & Partial<SolarDate>) => {
    if (name === 'SwiperChange') told.push([name, value.mode])
    else if (value.day) told.push([name, dateOf(value.day), value.mode])
    else told.push([name, value.sYear ? dateOf(value as SolarDate) : value])
  }
  const listeners = Object.fromEntries(EVENTS.map((name) => [`on${name}`, tell(name)]))
  const { host, vm, set } = show(QorCalendar, { ...props, ...listeners })
  const textOf = (element: Element | null) => element?.textContent?.replace(/\s/g, '')
  // Looked up anew on each call, since turning a page changes which one is current. Neighbouring
  // pages in the pager are `inert` and are left out.
  const page = () => host.querySelector('.pager .page:not([inert]), .body > .calendar-page')!
  const cells = () => [...page().querySelectorAll<HTMLButtonElement>('button.cell')]
  // Taps the first element whose text begins with `text`, so "20" finds "20春分". It throws if there
  // is none, so a missing cell can't pass as a tap without effect.
  const tap = async (elements: Iterable<HTMLElement>, text: string) => {
    const found = [...elements].find((element) => textOf(element)!.startsWith(text))
    if (!found) throw new Error(`no ${text} to tap`)
    found.click()
    await nextTick()
  }
  return {
    told,
    set,
    calendar: vm as unknown as InstanceType<typeof QorCalendar>,
    title: () => textOf(host.querySelector('.title')),
    weekdays: () => textOf(host.querySelector('.weekdays')),
    // Reads only the numbers; second lines are left to `having`.
    rows: () =>
      [...page().querySelectorAll('.cells')].map((row) =>
        [...row.querySelectorAll('.number')].map(textOf).join(' '),
      ),
    /** The number and second line of all cells with this class. */
    having: (name: string) =>
      cells()
        .filter(({ classList }) => classList.contains(name))
        .map(textOf),
    tapHead: (text: string) => tap(host.querySelectorAll<HTMLElement>('.title > *'), text),
    // Leaves out disabled cells, so "26" in March 2024 means the 26th of March and not the 26th of
    // February at the top of the page.
    tapCell: (text: string) =>
      tap(
        cells().filter(({ disabled }) => !disabled),
        text,
      ),
    hasTodayButton: () => host.querySelector('.back') !== null,
  }
}

it('opens on today, with the days around the month that cannot be tapped', async () => {
  const { told, title, rows, having, tapCell, hasTodayButton } = open({ showLunar: true })
  expect(told).toEqual([['Ready', '2024-3-5']])
  expect([title(), hasTodayButton()]).toEqual(['2024年03月', false])
  expect(rows()).toEqual([
    '26 27 28 29 1 2 3',
    '4 5 6 7 8 9 10',
    '11 12 13 14 15 16 17',
    '18 19 20 21 22 23 24',
    '25 26 27 28 29 30 31',
  ])
  expect([having('is-today'), having('is-sel')]).toEqual([['5今天'], ['5今天']])
  expect(having('no-month')).toEqual(['26十七', '27十八', '28十九', '29二十'])
  await tapCell('20')
  expect(told.at(-1)).toEqual(['DayChange', '2024-3-20', 'day'])
  // With `showLunar`, the name of a solar term takes the place of the lunar day.
  expect(having('is-sel')).toEqual(['20春分'])
})

it('pages by months and by weeks, leaving the selected day alone', async () => {
  const { calendar, told, title, rows, having, hasTodayButton } = open()
  calendar.changeDate('next')
  await nextTick()
  expect([title(), hasTodayButton(), told.at(-1)]).toEqual(['2024年04月', true, ['SwiperChange', 'day']])
  expect(rows()[0]).toBe('1 2 3 4 5 6 7')
  calendar.changeDate('prev')
  calendar.changeShrink(true)
  await nextTick()
  // After paging away and back, folding shows the first week of the month, although the selected
  // 5th is in the second.
  expect([title(), rows()]).toEqual(['2024年03月(第09周)', ['26 27 28 29 1 2 3']])
  calendar.changeDate('next')
  await nextTick()
  expect([title(), rows(), having('is-sel')]).toEqual(['2024年03月(第10周)', ['4 5 6 7 8 9 10'], ['5']])
  expect(calendar.getCalendarInfo()[0]).toHaveLength(7)
})

it('turns with a finger, unless the phone takes the touch away or it is switched off', async () => {
  const { title, set } = open()
  const pager = document.querySelector<HTMLElement>('.pager')!
  // Replaced because the events made here belong to no real pointer that could be captured.
  pager.setPointerCapture = () => {}
  // Every drag starts at 200, so 50 is a move to the left, which leads to the next month, and 350
  // one to the right, which leads back.
  const drag = async (to: number, end = 'pointerup') => {
    const events = [
      ['pointerdown', 200],
      ['pointermove', to],
      [end, to],
    ] as const
    for (const [type, clientX] of events) {
      pager.dispatchEvent(new PointerEvent(type, { clientX, isPrimary: true }))
    }
    await nextTick()
    return title()
  }
  expect([await drag(50), await drag(50), await drag(350)]).toEqual([
    '2024年04月',
    '2024年05月',
    '2024年04月',
  ])
  // A move of 4 pixels is too short to turn the page, and a cancelled touch doesn't turn it
  // however far it went.
  expect([await drag(196), await drag(50, 'pointercancel')]).toEqual(['2024年04月', '2024年04月'])
  await set({ disableTouch: true })
  expect(await drag(50)).toBe('2024年04月')
})

it('chooses no day by the click that ends a drag', async () => {
  const { told, tapCell } = open()
  const pager = document.querySelector<HTMLElement>('.pager')!
  pager.setPointerCapture = () => {}
  for (const [type, clientX] of [
    ['pointerdown', 200],
    ['pointermove', 230],
    ['pointerup', 230],
  ] as const)
    pager.dispatchEvent(new PointerEvent(type, { clientX, isPrimary: true }))
  // Emptied in place, because the listeners keep pushing to this same array.
  told.length = 0
  await tapCell('12')
  expect(told).toEqual([])
  // The click right after the drag is swallowed only until the pending timers have run; then the
  // same tap works.
  vi.runOnlyPendingTimers()
  await tapCell('12')
  expect(told).not.toEqual([])
})

it('folds to the week of a tapped day where any day can be tapped', async () => {
  const { calendar, told, rows, title, tapCell } = open({ shrinkState: 'week', date: '2024-5-2' })
  expect([title(), rows()]).toEqual(['2024年05月(第18周)', ['29 30 1 2 3 4 5']])
  // Without an argument the state is toggled, here from the week to the month.
  calendar.changeShrink()
  await nextTick()
  expect(rows()).toHaveLength(5)
  await tapCell('15')
  expect(told.slice(-2)).toEqual([
    ['DayChange', '2024-5-15', 'day'],
    ['Shrink', 'week'],
  ])
  expect(rows()).toEqual(['13 14 15 16 17 18 19'])
  // Two weeks back from 13 May is the week of 29 April to 5 May. Its days in April can be tapped
  // too, and the title then follows the tapped day.
  calendar.changeDate('prev')
  calendar.changeDate('prev')
  await nextTick()
  await tapCell('30')
  expect(told.at(-1)).toEqual(['DayChange', '2024-4-30', 'day'])
  expect(title()).toBe('2024年04月(第18周)')
})

it('leads to the years and back to the days', async () => {
  const { told, title, rows, tapHead, tapCell, hasTodayButton } = open()
  await tapHead('2024年')
  // Years come in pages of 16, in rows of four. The button back to today is also there while years
  // are shown.
  expect([title(), rows()[0], hasTodayButton()]).toEqual(['2020-2035年', '2020 2021 2022 2023', true])
  await tapCell('2026')
  expect(title()).toBe('2026年03月')
  // Choosing a year keeps month and day: 5 March 2024 becomes 5 March 2026. `DayChange` is told
  // before `Change`.
  expect(told.slice(1)).toEqual([
    ['Switch', { mode: 'year', data: { year: 2020 } }],
    ['DayChange', '2026-3-5', 'year'],
    ['Change', { mode: 'year', data: { year: 2026 } }],
  ])
})

it('leads to the months, from there to the years and back by the months', async () => {
  const { told, title, rows, having, tapHead, tapCell } = open({ date: '2024-01-31' })
  await tapHead('01月')
  expect([title(), rows(), having('is-sel')]).toEqual([
    '2024年',
    ['1月 2月 3月 4月', '5月 6月 7月 8月', '9月 10月 11月 12月'],
    ['1月'],
  ])
  await tapHead('2024年')
  // As the years were opened from the months, choosing one leads back to the months and not to the
  // days.
  await tapCell('2023')
  expect(title()).toBe('2023年')
  await tapCell('2月')
  expect(title()).toBe('2023年02月')
  // February has no 31st.
  expect(told.slice(-2)).toEqual([
    ['DayChange', '2023-2-1', 'month'],
    ['Change', { mode: 'month', data: { year: 2023, month: 2 } }],
  ])
})

it('ends with the years that it knows', async () => {
  const last = open({ date: '2100-12-31' })
  last.calendar.changeDate('next')
  await nextTick()
  // There is no page after December 2100, so the calendar stays there. The last row ends with
  // Friday the 31st, without days of 2101.
  expect([last.title(), last.rows().at(-1)]).toEqual(['2100年12月', '27 28 29 30 31'])
  await last.tapHead('2100')
  expect(last.title()).toBe('2085-2100年')
  last.calendar.changeDate('next')
  await nextTick()
  expect(last.rows().at(-1)).toBe('2097 2098 2099 2100')
  const first = open({ date: '1900-02-01' })
  first.calendar.changeDate('prev')
  await nextTick()
  // The first month has only its last day, the 31st, so the page is a single week filled up with
  // four days of February.
  expect([first.title(), first.rows().at(-1), first.having('no-month')]).toEqual([
    '1900年01月',
    '31 1 2 3 4',
    ['1', '2', '3', '4'],
  ])
})

it('goes back to today, or to the selected day', async () => {
  const { calendar, told, title, having } = open({ date: '2023-10-01' })
  calendar.switchMode('year')
  calendar.goToday()
  await nextTick()
  // `goToday` also leaves the view of years and selects today.
  expect([title(), having('is-sel'), told.at(-1)]).toEqual(['2024年03月', ['5'], ['Today', '2024-3-5']])
  // With `selectoday`, the selected day takes the part of today: the button is absent while its
  // month is shown, and `goToday` returns to it.
  const other = open({ date: '2023-10-01', selectoday: true })
  expect(other.hasTodayButton()).toBe(false)
  other.calendar.changeDate('next')
  await nextTick()
  expect(other.hasTodayButton()).toBe(true)
  other.calendar.goToday()
  await nextTick()
  expect([other.title(), other.told.at(-1)]).toEqual(['2023年10月', ['Today', '2023-10-1']])
})

it('begins rows and weeks with Sunday when asked', () => {
  const { weekdays, rows, title } = open({
    firstDayOfWeek: 'sunday',
    weekType: '周',
    shrinkState: 'week',
    date: '2024-03-10',
  })
  expect(weekdays()).toBe('周日周一周二周三周四周五周六')
  // 10 March 2024 is a Sunday. It begins the 11th week here, but ends the 10th when rows begin
  // with Monday.
  expect([rows(), title()]).toEqual([['10 11 12 13 14 15 16'], '2024年03月(第11周)'])
})

it('shows marks and the names of days', async () => {
  const { calendar, having, set } = open({
    date: '2024-04-10',
    signList: { '2024/4/9': '2次' },
    weekend: true,
  })
  expect(having('is-holiday')).toEqual(['92次'])
  // The first date adds a mark, and null removes the one of the 9th, though the date is written
  // differently from `signList`.
  calendar.batchSign({ '2024-04-16': { title: 3 }, '2024-4-9': null })
  await nextTick()
  // Day 16 followed by its title 3.
  expect(having('is-holiday')).toEqual(['163'])
  // The title was all the mark had, so the 16th no longer counts as marked.
  calendar.delSign('2024-04-16', 'title')
  await set({ showLunar: true })
  // 清明节 is a public holiday, but the solar term 谷雨 isn't.
  expect(having('is-holiday')).toEqual(['4清明节', '1劳动节'])
  // The 20th is a Saturday.
  expect(having('week-end')).toContain('20十二')
})

it('marks are kept by day, and go when nothing is left of them', () => {
  const marks = changeMarks(
    {},
    { '2024-3-5': { title: 'a', info: 1 }, soon: { title: 'b' }, '2024/03/06': 'c' },
  )
  // Dates are brought to one form, a plain text becomes a title, and "soon" is skipped because it
  // isn't a date.
  expect(marks).toEqual({ '2024-03-05': { title: 'a', info: 1 }, '2024-03-06': { title: 'c' } })
  expect(addMark(marks, '2024-03-05', { info: 2 })['2024-03-05']).toEqual({ title: 'a', info: 2 })
  // `toBe` asks for the very same object: an empty mark makes no copy.
  expect(addMark(marks, '2024-03-05', '')).toBe(marks)
  // Without its title this mark has no content, so the whole entry goes. The next line removes a
  // mark with all its parts.
  expect(removeMark(marks, '2024-3-6', 'title')).not.toHaveProperty('2024-03-06')
  expect(removeMark(marks, '2024-3-5')).not.toHaveProperty('2024-03-05')
})

it('selects a day of the shown month for a page', () => {
  const { calendar, told } = open({
    date: '2024-03',
    noswiper: true,
    signList: { '2024-03-08': { title: 2 } },
  })
  // 1 April isn't on the page of March, which ends with Sunday the 31st, and no event is expected
  // for it. A day can be given as a text or as three numbers.
  calendar.selectDay('2024-04-01')
  calendar.selectDay('2024-03-08')
  calendar.selectDay(2024, 3, 9)
  expect(told.slice(1)).toEqual([
    ['DayChange', '2024-3-8', 'day'],
    ['DayChange', '2024-3-9', 'day'],
  ])
})

it('shows the week of a day that a page selects', async () => {
  const { calendar, rows, title, having } = open({ shrinkState: 'week' })
  calendar.selectDay('2024-04-17')
  await nextTick()
  expect([rows(), title(), having('is-sel')]).toEqual([
    ['15 16 17 18 19 20 21'],
    '2024年04月(第16周)',
    ['17'],
  ])
})

// The column is 1, the second one. A text without a separator serves all columns, a comma puts the
// column's part after the number and "#" puts it before. Circles show the bare number.
it.each([
  ['日', '5日'],
  ['a,b', '5b'],
  ['a#b', 'b5'],
  ['', '5'],
])('writes a plain day with %j as %s', (dayType, text) => {
  expect(getDaystr(5, 1, 'rect', dayType)).toBe(text)
  expect(getDaystr(5, 1, 'circle', dayType)).toBe('5')
})

it('follows today overnight, unless another day was chosen', async () => {
  const { calendar, told } = open()
  calendar.followToday()
  vi.setSystemTime(new Date(2024, 2, 6, 7))
  // The date has changed and no day was chosen yet, so the selection moves on to the 6th and
  // `Today` is told.
  calendar.followToday()
  calendar.selectDay('2024-03-20')
  vi.setSystemTime(new Date(2024, 2, 7, 7))
  // The chosen 20th stays selected and nothing is told, but the mark of today still moves to the
  // 7th.
  calendar.followToday()
  await nextTick()
  expect(told.slice(1)).toEqual([
    ['Today', '2024-3-6'],
    ['DayChange', '2024-3-20', 'day'],
  ])
  // `Object` turns the null of an empty cell into an object, so that reading `isToday` doesn't
  // throw.
  const isToday = (cell: unknown) => Boolean(Object(cell).isToday)
  expect(calendar.getCalendarInfo().flat().filter(isToday)).toMatchObject([{ sDay: 7 }])
})

it('writes heads of columns and measures rows', () => {
  // A text without a comma is put before the numeral. With a comma each column has its own part,
  // and an empty part falls back to the numeral.
  expect(['周', '', '甲,乙', '甲,'].map((weekType) => getWeekstr('二', 1, weekType))).toEqual([
    '周二',
    '二',
    '乙',
    '二',
  ])
  const look = { mode: 'day', shape: 'circle', ratio: '2', gap: '5', hasLine: true } as const
  // The gap is limited to 1: 2.05 * 2 + 1 = 5.1.
  expect(rowHeight(look)).toBeCloseTo(5.1)
  // Rectangles add 0.2 to the ratio: 1.55 * 2.2 = 3.41.
  expect(rowHeight({ ...look, shape: 'rect', gap: '0' })).toBeCloseTo(3.41)
  // Rows of years ignore shape and ratio, and an empty gap counts as 0.
  expect(rowHeight({ ...look, mode: 'year', gap: '' })).toBe(3)
})
