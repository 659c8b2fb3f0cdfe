/*
 * Tests the choice of icons on its own, then takes one filter bar through its whole life. Taps go
 * through the DOM, while texts and marks are set by the component's methods, as a page does after
 * a choice. `looks` sums up each button as its text, with "!" while it is expanded.
 */
import { nextTick } from 'vue'
import { expect, it } from 'vitest'
import { show } from '../testing'
import { iconOf, type SearchOption } from './options'
import QorSearchOption from './qor-search-option.vue'

const FILTERS = [
  { flag: 'subject', text: '学科' },
  { flag: 'type', text: '类型', disable: true },
  { flag: 'class', text: '班级' },
]

// A list in one string is split and trimmed, and a single icon serves both states.
it.each([
  [undefined, '', ''],
  ['up, down', 'up', 'down'],
  [['left'], 'left', 'left'],
])('the icon %o is %s, and %s while active', (icon, inactive, active) => {
  expect([iconOf({ icon }), iconOf({ icon, active: 1 })]).toEqual([inactive, active])
})

it('a filter is marked, takes the chosen text, and is reset alone or with all', async () => {
  const told: SearchOption[] = []
  const bar = show(QorSearchOption, {
    localdata: FILTERS,
    onClick: ({ item }: { item: SearchOption }) => told.push(item),
  })
  const vm = bar.vm as unknown as InstanceType<typeof QorSearchOption>
  const looks = () =>
    [...bar.host.querySelectorAll('button')].map(
      (button) =>
        `${button.textContent?.trim()}${button.getAttribute('aria-expanded') === 'true' ? '!' : ''}`,
    )
  bar.find('#qor-search-option-0').click()
  bar.find('#qor-search-option-1').click()
  await nextTick()
  // The disabled filter reported nothing. The reported item still has `active` 0, although its
  // button is already marked.
  expect(told).toMatchObject([{ flag: 'subject', id: 'qor-search-option-0', active: 0 }])
  expect(looks()).toEqual(['学科!', '类型', '班级'])

  vm.setActive(told[0], 0)
  vm.setItem({ text: '语文' })
  vm.setItem({ id: 2, text: '三年级', active: 1 })
  // No filter has this id, so the call must change nothing.
  vm.setItem({ id: 7, text: '没有' })
  await nextTick()
  expect(looks()).toEqual(['语文', '类型', '三年级!'])
  vm.restore({ id: 2 })
  await nextTick()
  expect(looks()).toEqual(['语文', '类型', '班级'])
  // The entry can still be found by its old id.
  vm.setItem({ id: 'qor-search-option-2', text: '四年级' })
  // A new list with equal content must keep the texts chosen so far, and so must an empty one. The
  // shorter list below starts afresh.
  await bar.set({ localdata: FILTERS.map((filter) => ({ ...filter })) })
  expect(looks()).toEqual(['语文', '类型', '四年级'])
  await bar.set({ localdata: [] })
  expect(looks()).toEqual(['语文', '类型', '四年级'])
  await bar.set({ localdata: FILTERS.slice(0, 2) })
  expect(looks()).toEqual(['学科', '类型'])
  bar.close()
})
