/*
 * Mounts the picker in a document and works it as a user would, by pressing buttons and lines
 * found by their visible text. Events land in one list, `told`, in the order they were emitted,
 * and the tests compare that list or look for an entry in it. The clock is faked afresh for each
 * test, so "today" is always 31 March 2024, 14:30. Elements are looked up in the whole document,
 * so the body has to be emptied between tests, or a press could reach a picker left over from an
 * earlier one.
 */
import { nextTick } from 'vue'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import QorDatetimePicker from './qor-datetime-picker.vue'

// Load the wheels first, so that later pickers have them immediately.
beforeAll(async () => {
  // Mounting one picker is enough to start the dynamic import. This runs before the clock is
  // faked, and the picker is thrown away once the import has settled.
  open({})
  await vi.dynamicImportSettled()
  document.body.replaceChildren()
})
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 2, 31, 14, 30) })
})
afterEach(() => {
  vi.useRealTimers()
  document.body.replaceChildren()
})

/**
 * Props given by a test are spread last, so they override the defaults, such as `anishow: false`
 * for a picker that starts closed.
 */
function open(props: Record<string, unknown>) {
  const told: [string, unknown][] = []
  const hear = (name: string) => (value: unknown) => told.push([name, value])
  const picker = show(QorDatetimePicker, {
    anishow: true,
    onInit: hear('init'),
    onInput: hear('input'),
    'onUpdate:modelValue': (value: unknown) => {
      // The value is noted before it goes back in as the prop, as a page with v-model would do, so
      // events that follow from the new prop come later in `told`.
      told.push(['model', value])
      void picker.set({ modelValue: value })
    },
    onChange: hear('change'),
    onClose: hear('close'),
    ...props,
  })
  // Matches the whole trimmed text, so "+" or "08日" can't hit a longer label. On failure the error
  // lists the texts that were there.
  const find = (text: string) => {
    const buttons = [...document.querySelectorAll<HTMLElement>('button, [role="button"]')]
    const button = buttons.find(({ textContent }) => textContent?.trim() === text)
    if (!button) throw new Error(`no "${text}" in ${buttons.map((one) => one.textContent?.trim()).join(' ')}`)
    return button
  }
  const tap = async (text: string) => {
    find(text).click()
    // The wheel reports changes with a delay.
    for (let tick = 0; tick < 3; tick++) await nextTick()
  }
  return { picker, told, tap }
}

it('tells what was chosen in order, and reads its own words again', async () => {
  const { picker, told, tap } = open({ type: 'year-month', modelValue: '2023-05' })
  await tap('2024年')
  await tap('02月')
  // Empties the list in place, because the handlers hold on to this same array.
  told.splice(0)
  await tap('确定')
  expect(told.map(([name]) => name)).toEqual(['input', 'model', 'change', 'close', 'init'])
  expect(told[1]).toEqual(['model', '2024年02月'])
  expect(told[2][1]).toMatchObject({ text: ['2024年02月'], picker: [{ year: 2024, month: 2 }] })
  // The picker's own text "2024年02月" is read back as the first of that month, hence day 1.
  expect(told[4][1]).toMatchObject([{ year: 2024, month: 2, day: 1 }])

  // Opened again and cancelled, the turned month must not be told: only "close" arrives, without a
  // value.
  await picker.set({ anishow: false })
  await picker.set({ anishow: true })
  await tap('03月')
  told.splice(0)
  await tap('取消')
  expect(told).toEqual([['close', undefined]])
  picker.close()
})

it('an empty value opens at the time of looking, not at that of the page', async () => {
  const { picker, told, tap } = open({ type: 'hour-minute', anishow: false })
  // Forty minutes pass between mounting and opening, so 15:10 shows that the clock is read on
  // opening, while 14:30 would mean it was read on mounting.
  vi.setSystemTime(new Date(2024, 2, 31, 15, 10))
  await picker.set({ anishow: true })
  await tap('确定')
  expect(told).toContainEqual(['model', '15:10'])
  picker.close()
})

it('the end of a range doesn’t pass its start, and a start that passes the end changes places with it', async () => {
  const toast = vi.spyOn(feedback, 'toast').mockImplementation(() => {})
  const { picker, told, tap } = open({
    mode: 'range',
    compare: false,
    modelValue: ['2024-03-05', '2024-03-08'],
  })
  // Pressing the end's button puts the end on the wheels. The 4th is before the start on the 5th,
  // so the wheels go back to the 8th and a toast says why.
  await tap('2024-03-08')
  await tap('04日')
  expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '选择不小于前面' }))
  const onWheels = document.querySelectorAll('.van-picker-column__item--selected')
  expect([...onWheels].map(({ textContent }) => textContent)).toEqual(['2024年', '03月', '08日'])
  // The start may pass the end here: it becomes the 10th while the end stays the 8th, and the two
  // are put in order when confirmed.
  await tap('2024-03-05')
  await tap('10日')
  await tap('确定')
  expect(told).toContainEqual(['model', ['2024-03-08', '2024-03-10']])
  picker.close()
})

it('a start that passes the end takes it along where both are compared, and a later end leaves the start', async () => {
  const { picker, told, tap } = open({ mode: 'range', type: 'hour-minute', modelValue: ['16:45', '17:30'] })
  // Moves the start from 16:45 to 18:45, past the end at 17:30. The end moves by the same two
  // hours, which is why its button now reads 19:30.
  await tap('18时')
  await tap('19:30')
  await tap('20时')
  await tap('确定')
  expect(told).toContainEqual(['model', ['18:45', '20:30']])
  picker.close()
})

it('a list that the page writes anew at each drawing leaves the wheels where they are', async () => {
  const { picker, told, tap } = open({ mode: 'range', modelValue: ['2024-03-05', '2024-03-08'] })
  await tap('06日')
  // An equal list in a new array, as a redrawn page passes it. If the picker compared arrays by
  // identity, it would go back to the 5th.
  await picker.set({ modelValue: ['2024-03-05', '2024-03-08'] })
  await tap('确定')
  expect(told).toContainEqual(['model', ['2024-03-06', '2024-03-08']])
  picker.close()
})

it('each wheel is one Tab stop that tells its line, and keys turn it', async () => {
  const { picker, told, tap } = open({ type: 'year-month', modelValue: '2024-02' })
  const wheels = [...document.querySelectorAll<HTMLElement>('[role="slider"]')]
  const lines = () =>
    wheels.map((wheel) => ['aria-label', 'aria-valuetext'].map((name) => wheel.getAttribute(name)))
  expect(lines()).toEqual([
    ['年', '2024年'],
    ['月', '02月'],
  ])
  expect(document.querySelectorAll('.van-picker [tabindex="0"]')).toHaveLength(2)
  wheels[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }))
  wheels[1].dispatchEvent(new KeyboardEvent('keydown', { key: 'End', bubbles: true }))
  // The wheels report with a delay, so the labels are polled until they have changed.
  await vi.waitFor(() => expect(lines().map(([, line]) => line)).toEqual(['2025年', '12月']))
  await tap('确定')
  expect(told).toContainEqual(['model', '2025年12月'])
  picker.close()
})

it('several days: adding begins anew, and never overwrites what is chosen', async () => {
  const toast = vi.spyOn(feedback, 'toast').mockImplementation(() => {})
  const { picker, told, tap } = open({
    mode: 'multi',
    title: '排除日期',
    returnType: 'string',
    modelValue: ['2024-03-08', '2024-03-31'],
  })
  // The 8th is already in the list, so "+" is refused with a toast. The 5th is new and ends up
  // sorted before the others.
  await tap('08日')
  await tap('+')
  expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '已经选择排除日期' }))
  await tap('05日')
  await tap('+')
  await tap('确定')
  expect(told).toContainEqual(['model', ['2024-03-05', '2024-03-08', '2024-03-31']])
  picker.close()
})

// The expected values are the chosen days in order without repeats, followed by the day on the
// wheels if these were turned since the last "+". So 30, "+", 29 gives 29 and 30, then 29 again,
// while untouched wheels give just today, the 31st.
it.each([
  [['30日'], ['2024-03-30', '2024-03-30']],
  [[], ['2024-03-31']],
  [
    ['30日', '+'],
    ['2024-03-30', '2024-03-31'],
  ],
  [
    ['30日', '+', '30日'],
    ['2024-03-30', '2024-03-30'],
  ],
  [
    ['30日', '+', '29日'],
    ['2024-03-29', '2024-03-30', '2024-03-29'],
  ],
])('several days: the one on turned wheels counts once, after %j', async (taps, value) => {
  const { picker, told, tap } = open({ mode: 'multi', modelValue: [] })
  for (const text of [...taps, '确定']) await tap(text)
  expect(told).toContainEqual(['model', value])
  picker.close()
})

// An unknown type has no fields to show, and its text falls back to the plain date format, which
// drops the 10:00.
it('a type that doesn’t exist has no wheels and gives the day back', async () => {
  const { picker, told, tap } = open({ type: 'moon', modelValue: '2024-03-08 10:00' })
  await tap('确定')
  expect(told).toContainEqual(['model', '2024-03-08'])
  picker.close()
})
