/*
 * Tests which values count as on, what a tap reports and when it has no effect. `showSwitch`
 * collects all events in one list, so their order is tested too. The clock is faked because the
 * switch ignores a second tap for a while, and the tests decide when that time is over.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorSwitch from './qor-switch.vue'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  // Pending timers run while the clock is still fake, so none is left over for the next test.
  vi.runAllTimers()
  vi.useRealTimers()
})

const isOn = ({ find }: ReturnType<typeof show>) => find('[role="switch"]').getAttribute('aria-checked')

function showSwitch(props: Record<string, unknown>) {
  const told: [string, unknown][] = []
  const hear = (name: string) => (value: unknown) => told.push([name, value])
  const shown = show(QorSwitch, {
    onClick: hear('click'),
    onInput: hear('input'),
    'onUpdate:modelValue': hear('model'),
    onChange: hear('change'),
    ...props,
  })
  return { shown, told, tap: () => shown.find('[role="switch"]').click() }
}

it.each([
  [true, 'true'],
  ['1', 'true'],
  ['0', 'false'],
  ['', 'false'],
  [5, 'false'],
  [1, 'true'],
])('shows %o as %s, also when it comes later', async (modelValue, state) => {
  const { shown } = showSwitch({ modelValue })
  expect(isOn(shown)).toBe(state)
  // Sets the opposite first, so that the value under test arrives as a real change.
  await shown.set({ modelValue: state === 'false' })
  await shown.set({ modelValue })
  expect(isOn(shown)).toBe(state)
  shown.close()
})

it('keeps the kind of its value, and takes a double tap for one', () => {
  const { shown, told, tap } = showSwitch({ modelValue: '0' })
  tap()
  // A value of "0" makes the switch speak in 0 and 1, not in booleans. The click tells the old
  // value, the other events the new one.
  expect(told).toEqual([
    ['click', 0],
    ['input', 1],
    ['model', 1],
    ['change', 1],
  ])
  told.splice(0)
  tap()
  // The second tap comes at once, so it is told as a click but doesn't switch. After 300 ms a tap
  // counts again.
  expect(told).toEqual([['click', 1]])
  vi.advanceTimersByTime(300)
  tap()
  expect(told).toContainEqual(['change', 0])
  shown.close()
})

it('disabled or left to the page it only tells of taps, and the tap stays with it', () => {
  const around = vi.fn()
  document.body.addEventListener('click', around)
  for (const props of [{ disabled: true }, { nosync: true }]) {
    const { shown, told, tap } = showSwitch({ modelValue: true, showtext: true, text: ['存储'], ...props })
    tap()
    expect(told).toEqual([['click', true]])
    expect([isOn(shown), shown.host.textContent]).toEqual(['true', '存储'])
    shown.close()
  }
  // The listener on the body heard nothing, so the switch keeps its clicks from the elements
  // around it.
  expect(around).not.toHaveBeenCalled()
  document.body.removeEventListener('click', around)
})
