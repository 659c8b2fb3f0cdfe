/*
 * Mounts the keyboard component and clicks its buttons by label. `open` logs the component's
 * events in `told`, and a mocked `feedback.toast` logs titles in `toasts`; both start empty before
 * each test. The tests compare these logs, so they check the order of events as well as the text.
 * Each test has to call `open`, because `shown` is closed afterwards.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import QorKeyboard from './qor-keyboard.vue'

/**
 * Mixes three kinds of entries in the order they arrive: an array for a change, a string such as
 * '-2' for a deleted character, and a boolean for showing or hiding.
 */
let told: unknown[]
let toasts: string[]
let shown: ReturnType<typeof show>

beforeEach(() => {
  told = []
  toasts = []
  vi.spyOn(feedback, 'toast').mockImplementation(({ title }) => void toasts.push(title))
})
afterEach(() => shown.close())

function open(props: object) {
  shown = show(QorKeyboard, {
    modelValue: true,
    ...props,
    onChange: (...values: unknown[]) => told.push(values),
    onBackspace: (character: string) => told.push(`-${character}`),
    'onUpdate:modelValue': (isShown: boolean) => told.push(isShown),
  })
}

const keys = () => [...shown.host.querySelectorAll('button')]

/**
 * Looks the keys up again for each name, after a tick, because keys such as 英 and 大写 replace the
 * others.
 */
async function tap(...names: string[]) {
  for (const name of names) {
    const key = keys().find((button) => button.textContent?.trim() === name)
    if (!key) throw new Error(`there is no key ${name} among ${keys().map((button) => button.textContent)}`)
    key.click()
    await nextTick()
  }
}

const text = () => told.filter(Array.isArray).at(-1)?.[0] ?? ''

const DONE = '已经输完'
const NO_PLATE = '不合法车牌号'

// In '京 A 1 2 3 4 D 5', D is the seventh character and completes the plate. Only a D in third
// place or after five digits makes room for an eighth, so 5 just repeats the message.
it.each([
  ['京 A 1 2 3 4 5', '京A12345', [DONE]],
  ['京 A 1 2 3 4 5 6', '京A12345', [DONE, DONE]],
  ['京 A 1 2 3 4 5 D 6', '京A12345D', [DONE, DONE, DONE]],
  ['京 A F D 1 2 3 4', '京AFD1234', [DONE]],
  ['京 A 1 2 3 4 D 5', '京A1234D', [DONE, DONE]],
  ['粤 B 1 2 3 4 中 学 挂 英 5', '粤B1234学', [DONE]],
  ['粤 B 1 2 3 4 中 学 删除 英 5', '粤B12345', [DONE, DONE]],
  ['粤 B 1 2 3 中 学 沪', '粤B123', [NO_PLATE, NO_PLATE]],
  ['港 英 A 1 中 京 1 A', '京A', [NO_PLATE, NO_PLATE, NO_PLATE, NO_PLATE]],
])('plate: %s', async (typed, plate, messages) => {
  open({ mode: 'car' })
  await tap(...typed.split(' '))
  expect(text()).toBe(plate)
  expect(toasts).toEqual(messages)
})

it('goes on with a plate, and is back at the provinces when it is emptied', async () => {
  open({ mode: 'car', initval: '京A' })
  await tap('1', '清空', '沪', '删除', '京', 'A')
  expect(told).toEqual([true, ['京A1'], [''], ['沪'], '-沪', ['', ''], ['京'], ['京A']])
})

it('takes an X at the end of an identity number only, and checks the number', async () => {
  open({ mode: 'card' })
  await tap('X', ...'11010519491231002')
  expect(toasts).toEqual(['不合法身份证'])
  // X fits as the 18th character. The 1 after it would be the 19th, so it only gets the full
  // number checked again. In place of X, it makes the check fail.
  await tap('X', '1', '删除', '1')
  expect(text()).toBe('110105194912310021')
  expect(toasts).toEqual(['不合法身份证', DONE, DONE, '不合法身份证'])
})

it('cancels to the text it was opened with, though the bound text followed every key', async () => {
  open({ mode: 'number', initval: 50 })
  await tap('8')
  await shown.set({ initval: '508' })
  await tap('0', '取消')
  expect(told).toEqual([true, ['508'], ['5080'], false, ['50', 'cancel']])

  await shown.set({ modelValue: false })
  await shown.set({ modelValue: true })
  // Typing goes on from '50', which cancelling restored, and not from the bound '508'.
  await tap('1', '确认')
  expect(told.slice(5)).toEqual([true, ['501'], false, ['501', 'confirm']])
})

it('deletes from the end, and says when nothing is left', async () => {
  open({ mode: 'number', initval: '12' })
  await tap('删除', '删除', '删除')
  expect(told).toEqual([true, '-2', ['1', ''], '-1', ['', '']])
  expect(toasts).toEqual(['已经为空'])
})

it('replaces the character at the cursor', async () => {
  open({ initval: 'ABCD', cursor: 2 })
  // The cursor counts from 0 and stays at 2, so X replaces C and then Y replaces X.
  await tap('大写', 'X', 'Y')
  expect(text()).toBe('ABYD')
  await shown.set({ cursor: 3 })
  await tap('符号', '!', '数字', '1')
  expect(text()).toBe('ABY!1')
})

it('shuffles a digit pad anew at each opening, never between two keys', async () => {
  const order = () => keys().map((key) => key.textContent?.trim())
  open({ mode: 'number', random: true, hidedot: false, hidetop: true })
  const first = order()
  expect(first.toSorted()).toEqual(['.', ...'0123456789', '删除'])
  await tap('1', '2')
  expect(order()).toEqual(first)
  const orders = new Set([first.join()])
  // Opens it five more times, as one shuffle could repeat the first order by chance.
  for (let opening = 0; opening < 5; opening++) {
    await shown.set({ modelValue: false })
    await shown.set({ modelValue: true })
    orders.add(order().join())
  }
  expect(orders.size).toBeGreaterThan(1)
})

it("keeps the phone's own keyboard away only while it is shown", async () => {
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  open({})
  expect(document.activeElement).not.toBe(field)
  field.focus()
  expect(document.activeElement).not.toBe(field)
  await shown.set({ modelValue: false })
  field.focus()
  expect(document.activeElement).toBe(field)
  field.remove()
})
