/*
 * Checks which tabs are shown, which one is chosen and what a tap tells. The `bar` helper records
 * updates without passing them back, so the chosen tab depends on `modelValue` alone.
 */
import { expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorTabs from './qor-tabs.vue'

const tabs = [
  { value: 0, name: '待审批', badge: 3 },
  { value: 1, name: '审批中', badge: 0, show: false },
  { value: 2, name: '已审批', show: 1 },
]

function bar(modelValue?: string | number) {
  const told: unknown[][] = []
  const shown = show(QorTabs, {
    tabs,
    modelValue,
    'onUpdate:modelValue': (value: unknown) => told.push(['value', value]),
    onChange: (...change: unknown[]) => told.push(['change', ...change]),
  })
  const names = (selector: string) =>
    [...shown.host.querySelectorAll(selector)].map((tab) => tab.textContent?.replaceAll(/\s+/g, ''))
  return { ...shown, told, names, chosen: () => names('[aria-selected="true"]') }
}

it('reports a tap, the value first, and nothing else', async () => {
  // The text "0" chooses the tab with the number 0.
  const { find, told, names, chosen, set } = bar('0')
  expect(names('button')).toEqual(['待审批3', '已审批'])
  find('[aria-selected="true"]').click()
  await set({ modelValue: 2 })
  await set({ modelValue: 0 })
  // Neither a tap on the chosen tab nor a change by the page may be reported.
  expect(told).toEqual([])
  find('button + button').click()
  expect(told).toEqual([
    ['value', 2],
    ['change', 2, 2],
  ])
  // The page hasn't changed the value, so the tap has no effect.
  expect(chosen()).toEqual(['待审批3'])
})

// The tab with the value 1 exists but is hidden; 9 belongs to none. No other tab may be chosen
// instead.
it.each([1, 9, undefined])('stays with the value %s, for which there is no tab', async (value) => {
  vi.spyOn(console, 'warn')
  const { told, chosen } = bar(value)
  expect(chosen()).toEqual([])
  expect(told).toEqual([])
})
