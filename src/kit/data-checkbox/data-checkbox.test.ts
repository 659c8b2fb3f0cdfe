/*
 * Tests the mounted checkbox group by tapping options and comparing what `change` told with the
 * options marked as checked. `open` plays the parent: each model update goes back in as a prop, so
 * the marks follow the taps. A tap on a text that has no button does nothing.
 */
import { nextTick } from 'vue'
import { expect, it } from 'vitest'
import { show } from '../testing'
import QorDataCheckbox from './qor-data-checkbox.vue'

const localdata = [
  { value: 1, text: '一' },
  { value: 2, text: '二' },
  { value: 3, text: '三', disable: true },
  { value: 4, text: '四', show: false },
]

function open(props: Record<string, unknown>) {
  const told: unknown[] = []
  const checks = show(QorDataCheckbox, {
    localdata,
    'onUpdate:modelValue': (modelValue: unknown) => void checks.set({ modelValue }),
    onChange: ({ detail }: { detail: { value: unknown } }) => void told.push(detail.value),
    ...props,
  })
  const buttons = [...checks.host.querySelectorAll('button')]
  const marked = () =>
    buttons.filter(
      (button) => button.ariaChecked === 'true' || button.getAttribute('aria-checked') === 'true',
    )
  const tap = async (text: string) => {
    buttons.find((button) => button.textContent?.trim() === text)?.click()
    await nextTick()
  }
  return { told, tap, chosen: () => marked().map(({ textContent }) => textContent?.trim()) }
}

it('chooses one of those offered', async () => {
  // The text 1 chooses the option with the number 1, as values are compared as texts.
  const { told, tap, chosen } = open({ modelValue: '1' })
  expect(chosen()).toEqual(['一'])
  // Tapping the chosen option again, the disabled one or the hidden one tells nothing, so one
  // change remains.
  for (const text of ['二', '二', '三', '四']) await tap(text)
  expect([told, chosen()]).toEqual([[2], ['二']])
})

it('only shows the choice when it is read-only', async () => {
  const { told, tap, chosen } = open({ modelValue: 1, readonly: true })
  await tap('二')
  expect([told, chosen()]).toEqual([[], ['一']])
})

it.each([
  ['a list', {}, [2]],
  ['a text', { returnType: 'string' }, '2'],
])('chooses several, bound as %s', async (_, props, modelValue) => {
  // `change` tells a list of numbers in both cases, even when the model is a text.
  const { told, tap, chosen } = open({ multiple: true, modelValue, ...props })
  await tap('一')
  expect([told.at(-1), chosen()]).toEqual([
    [1, 2],
    ['一', '二'],
  ])
  await tap('二')
  expect([told.at(-1), chosen()]).toEqual([[1], ['一']])
})
