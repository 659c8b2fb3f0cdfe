/*
 * Mounts the key-value editor and edits it through its input fields and the labelled buttons of
 * its rows. Each record that it emits is logged in `records` and handed back as `modelValue`, as a
 * page with `v-model` would do. `rows` holds the latest list from `onChange`, which can contain
 * duplicate names that a record can't.
 */
import { afterEach, expect, it } from 'vitest'
import { nextTick } from 'vue'
import { show } from '../testing'
import QorKeyvalue from './qor-keyvalue.vue'

let shown: ReturnType<typeof show>
let records: unknown[]
let rows: unknown
afterEach(() => shown.close())

/** Mounts the component in a page that uses it with `v-model`. */
function open(props: object) {
  records = []
  shown = show(QorKeyvalue, {
    ...props,
    'onUpdate:modelValue': (record: unknown) => {
      records.push(record)
      void shown?.set({ modelValue: record })
    },
    onChange: (changed: unknown) => (rows = changed),
  })
}

const fields = () => [...shown.host.querySelectorAll('input')]
/**
 * Each row has two fields, name before value, so row n has the indexes 2n and 2n + 1.
 */
const texts = () => fields().map((field) => field.value)

async function type(index: number, text: string) {
  fields()[index].value = text
  fields()[index].dispatchEvent(new Event('input', { bubbles: true }))
  await nextTick()
}

async function tap(name: string, row = 0) {
  shown.host.querySelectorAll<HTMLElement>(`[aria-label=${name}]`)[row].click()
  await nextTick()
}

// Numbers are shown as text but stay numbers in the record. Exactly one record is expected, so
// getting it back must not cause another event.
it.each([
  ['nothing', undefined, ['', ''], { '': '' }],
  ['a record', { 校服: 180, 饭卡: 0 }, ['校服', '180', '饭卡', '0'], { 校服: 180, 饭卡: 0 }],
  ['a JSON text', '{"b":"2","a":"1"}', ['b', '2', 'a', '1'], { b: '2', a: '1' }],
  ['another text', 'b:2', ['', ''], { '': '' }],
  [
    'a list',
    [
      { key: 'a', value: '1' },
      { key: 'a', value: '2' },
    ],
    ['a', '1', 'a', '2'],
    { a: '2' },
  ],
])('reads %s and gives a record', async (_kind, modelValue, written, record) => {
  open({ modelValue })
  await nextTick()
  expect(texts()).toEqual(written)
  expect(records).toEqual([record])
})

it('loses no row while names and values are being typed', async () => {
  open({})
  await type(0, '校服')
  await tap('添加一行')
  await tap('添加一行', 1)
  expect(texts()).toEqual(['校服', '', '', '', '', ''])
  // Now two rows are called 校服, but the record has room for one. Rebuilding the rows from the
  // returned record would lose a row here.
  await type(2, '校服')
  await type(3, '180')
  expect(records.at(-1)).toEqual({ 校服: '180', '': '' })
  expect(rows).toEqual([
    { key: '校服', value: '' },
    { key: '校服', value: '180' },
    { key: '', value: '' },
  ])
  await tap('删除这行')
  expect(texts()).toEqual(['校服', '180', '', ''])
})

it('takes over what the page sets later, under its own field names', async () => {
  open({ modelValue: { a: '1' }, lableKey: 'title', valueKey: 'url' })
  await shown.set({ modelValue: { b: '2' } })
  expect(texts()).toEqual(['b', '2'])
  expect(rows).toEqual([{ title: 'b', url: '2' }])
})

it('keeps between its fewest and its most rows', async () => {
  const list = ['a', 'b', 'c'].map((key) => ({ key, value: key }))
  // The limits are given as text. The third entry is cut off, adding has no effect at two rows,
  // and the second deletion is refused because one row must remain.
  open({ modelValue: list, minRow: '1', maxRow: '2' })
  expect(texts()).toEqual(['a', 'a', 'b', 'b'])
  await tap('添加一行')
  expect(fields()).toHaveLength(4)
  await tap('删除这行')
  await tap('删除这行')
  expect(texts()).toEqual(['b', 'b'])
})
