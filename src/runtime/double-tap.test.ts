import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import './double-tap'

const tap = (element: Element, detail = 1) =>
  element.dispatchEvent(new MouseEvent('click', { bubbles: true, detail, clientX: 30, clientY: 70 }))
const shield = () => document.querySelector<HTMLElement>('body > [style*="z-index"]')
const button = (text: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === text)!

beforeEach(async () => {
  vi.useFakeTimers()
  document.body.innerHTML = `<main><button aria-label="返回">back</button><button>send</button><ul>
    <li><button>accept 1</button></li><li><button>accept 2</button></li>
    <li><button aria-expanded="true">fold</button></li></ul></main>`
  // The former test's button is gone, too.
  await nextTick()
  vi.runAllTimers()
  return () => vi.useRealTimers()
})

const send = () => button('send')
const cover = () => document.querySelector('main')!.toggleAttribute('inert')
const firstRow = () => document.querySelector('li')!

it.each([
  { what: 'a button that is gone', tapped: 'send', change: () => send().remove(), height: '60px' },
  { what: 'a button that is covered', tapped: 'send', change: cover, height: '60px' },
  { what: 'a row that is gone', tapped: 'accept 1', change: () => firstRow().remove(), height: '100%' },
  { what: 'a row that moves up', tapped: 'accept 2', change: () => firstRow().remove(), height: '100%' },
])('ignores taps for a moment in the place of $what', async ({ tapped, change, height }) => {
  tap(button(tapped))
  await nextTick()
  expect(shield()).toBeNull()
  change()
  await nextTick()
  expect(shield()?.style).toMatchObject({ left: '30px', height })
  vi.advanceTimersByTime(499)
  expect(shield()).not.toBeNull()
  vi.advanceTimersByTime(1)
  expect(shield()).toBeNull()
})

it.each([
  { what: 'what stays', tapped: 'send', change: () => firstRow().remove() },
  { what: 'what folds rows', tapped: 'fold', change: () => firstRow().remove() },
  { what: 'a page that one has left', tapped: 'back', change: cover },
  { what: 'a row that is scrolled out of view', tapped: 'accept 1', change: scrollAway },
  { what: 'a button that was pressed by keyboard', tapped: 'send', detail: 0, change: cover },
])('takes the next tap in the place of $what', async ({ tapped, detail, change }) => {
  tap(button(tapped), detail)
  change()
  await nextTick()
  expect(shield()).toBeNull()
})

function scrollAway() {
  document.querySelector('main')!.dispatchEvent(new Event('scroll'))
  firstRow().remove()
}
