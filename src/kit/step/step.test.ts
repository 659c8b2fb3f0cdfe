/*
 * Tests the number field with its two buttons, the arithmetic behind it, and the battery display.
 * `showStep` plays the page: it feeds each update back as the new `modelValue` and collects the
 * events. Messages to the user go into `toasts` instead of the screen. So a test can tell apart
 * the number shown, the events told and the warnings given.
 */
import { nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import QorBattery from '../battery/qor-battery.vue'
import { show } from '../testing'
import { lengthOf, sum } from './amount'
import QorStep from './qor-step.vue'

const LOW = '已经小于最小值'
const HIGH = '已经超过最大值'

let toasts: string[]
beforeEach(() => {
  toasts = []
  vi.spyOn(feedback, 'toast').mockImplementation(({ title }) => void toasts.push(title))
})
// Restores the clock even if the test with fake timers fails halfway.
afterEach(() => vi.useRealTimers())

function showStep(props: Record<string, unknown>) {
  const told: [string, number][] = []
  const hear = (name: string) => (value: number) => told.push([name, value])
  const step = show(QorStep, {
    'onUpdate:modelValue': (modelValue: number) => void step.set({ modelValue }),
    onChange: hear('change'),
    onMin: hear('min'),
    onMax: hear('max'),
    ...props,
  })
  const field = () => step.find('input') as HTMLInputElement
  return {
    step,
    told,
    field,
    async tap(name: '增加' | '减少') {
      step.find(`[aria-label="${name}"]`).click()
      await nextTick()
    },
    async type(text: string) {
      field().value = text
      // The typed text is taken over when the field loses the focus.
      field().dispatchEvent(new Event('blur'))
      await nextTick()
    },
  }
}

it('counts between its bounds, and says when it is at one', async () => {
  const { step, told, field, tap } = showStep({ modelValue: '8', min: '7', max: 9, readonly: true })
  await tap('减少')
  // The step from 8 to 7 already warns, since it reaches the bound. The next tap warns again but
  // changes nothing.
  expect([told, toasts]).toEqual([[['change', 7]], [LOW]])
  await tap('减少')
  expect([told.length, toasts, field().value]).toEqual([1, [LOW, LOW], '7'])
  for (let time = 0; time < 3; time++) await tap('增加')
  // From 7, three taps give 8, 9 and 9. The second reaches the bound and the third is stopped by
  // it, hence two warnings.
  expect([field().value, toasts.slice(2)]).toEqual(['9', [HIGH, HIGH]])
  // An empty `max` means no limit, so 9 can go on to 10 without a fifth warning.
  await step.set({ max: '', modelValue: 9 })
  await tap('增加')
  expect([field().value, toasts.length]).toEqual(['10', 4])
  step.close()
})

// Each case has the properties, the typed text, the number shown afterwards and the events. A
// number beyond a bound is replaced by the bound, and "change" comes before "max" or "min", even
// if the value was at the bound before, as with 20. A blank text restores the old number silently.
it.each([
  [
    'beyond the highest',
    { modelValue: 20, max: 20 },
    '25',
    '20',
    [
      ['change', 20],
      ['max', 20],
    ],
  ],
  [
    'below the lowest',
    { modelValue: 8, min: 7 },
    '-3',
    '7',
    [
      ['change', 7],
      ['min', 7],
    ],
  ],
  ['decimals', { modelValue: 0, decimal: true, decimalLength: 2 }, '3.14159', '3.14', [['change', 3.14]]],
  ['no decimals', { modelValue: 0 }, '3.9', '3', [['change', 3]]],
  ['nothing', { modelValue: 5 }, ' ', '5', []],
])('a typed number: %s', async (_name, props, typed, shown, heard) => {
  const { step, told, field, type } = showStep(props)
  await type(typed)
  expect([field().value, told]).toEqual([shown, heard])
  step.close()
})

it('a held button goes on until the bound, and its end is no further tap', async () => {
  vi.useFakeTimers()
  const { step, field, tap } = showStep({ modelValue: 1, max: 4, longPress: true })
  const plus = step.find('[aria-label="增加"]')
  const pass = async (ms: number) => {
    vi.advanceTimersByTime(ms)
    await nextTick()
    return field().value
  }
  plus.dispatchEvent(new Event('pointerdown'))
  // The first step comes after exactly 800 ms, the next within another 200 ms. The array awaits
  // its entries in turn, so the times add up.
  expect([await pass(799), await pass(1), await pass(200)]).toEqual(['1', '2', '3'])
  plus.dispatchEvent(new Event('pointerup'))
  // Stands for the click that a browser sends after the release. It must not add a step to those
  // of the holding.
  await tap('增加')
  expect(await pass(1000)).toBe('3')
  plus.dispatchEvent(new Event('pointerdown'))
  await pass(800)
  expect(await pass(1000)).toBe('4')
  step.close()
})

it('left to the page, it keeps its own number; at the lowest one only the plus may be there', async () => {
  const { step, told, tap } = showStep({ modelValue: 0, asyncChange: true, collapsible: true })
  // At the lowest number a single control is left; one step up, both buttons and the field are
  // there.
  expect(step.host.querySelectorAll('button, input')).toHaveLength(1)
  await tap('增加')
  await nextTick()
  expect(step.host.querySelectorAll('button, input')).toHaveLength(3)
  expect(told).toEqual([['change', 1]])
  step.close()
})

it('decimal steps don’t drift; the field is as long as the longest number', () => {
  expect(sum(0.1, 0.2)).toBe(0.3)
  const limits = { min: -100, max: 20, decimal: false, decimalLength: 2 }
  // "-100" is the longest number with 4 characters. Decimals add the point and two digits, which
  // makes 7.
  expect([lengthOf(limits), lengthOf({ ...limits, decimal: true })]).toEqual([4, 7])
})

it('a battery warns when it is low, and says nothing of an empty one', async () => {
  const battery = show(QorBattery, { showInfo: true })
  const look = () => [battery.find('.battery').classList.contains('low'), battery.host.textContent]
  // Without a given level the battery shows 9%.
  expect(look()).toEqual([true, '9%'])
  await battery.set({ battery: '80' })
  expect(look()).toEqual([false, '80%'])
  await battery.set({ battery: 0 })
  expect(look()).toEqual([true, ''])
  battery.close()
})
