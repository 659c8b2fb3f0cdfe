import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import './double-tap'

const HERE = { clientX: 30, clientY: 70 }
const BELOW = { clientX: 50, clientY: 120 }

let heard: string[] = []

function tap(name: string, place = HERE, detail = 1, timeStamp = performance.now()) {
  const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!
  for (const type of ['mousedown', 'click']) {
    const event = new MouseEvent(type, { ...place, bubbles: true, detail })
    button.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
  }
}
const main = () => document.querySelector('main')!
const removeRow = () => document.querySelector('li')!.remove()
const removeSend = () => document.querySelector('.send')!.remove()
const cover = () => main().toggleAttribute('inert')
const open = () => document.querySelector('[role=combobox]')!.setAttribute('aria-expanded', 'true')
const close = () => main().classList.add('layer-leave-active')

beforeEach(async () => {
  vi.useFakeTimers()
  document.body.innerHTML = `<main><button aria-label="返回">back</button><button aria-label="清除">clear</button>
    <button role="combobox" aria-expanded="false">choose</button>
    <button class="send">send</button><ul><li><button>accept 1</button></li><li><button>accept 2</button></li>
    <li><button>accept 3</button></li><li><button aria-expanded="true">fold</button></li></ul></main>
    <button>confirm</button>`
  for (const button of document.querySelectorAll('button'))
    button.onclick = () => heard.push(button.textContent)
  // What the former test's last tap hit is gone, too.
  await nextTick()
  tap('confirm', { clientX: 300, clientY: 700 })
  heard = []
  return () => vi.useRealTimers()
})

it.each([
  { what: 'is gone', tapped: 'send', change: removeSend },
  { what: 'is covered', tapped: 'send', change: cover },
  { what: 'is being closed', tapped: 'send', change: close },
  { what: 'has opened a list', tapped: 'choose', change: open },
  { what: 'was in a row that is gone', tapped: 'accept 1', change: removeRow },
  { what: 'has moved up', tapped: 'accept 2', change: removeRow },
])('ignores quick taps at the place of what $what', async ({ tapped, change }) => {
  tap(tapped)
  // On a slow line, it takes a while.
  vi.advanceTimersByTime(3000)
  change()
  await nextTick()
  vi.advanceTimersByTime(499)
  tap('confirm')
  expect(heard).toEqual([tapped])
  vi.advanceTimersByTime(500)
  tap('confirm')
  expect(heard).toEqual([tapped, 'confirm'])
})

it('ignores a third tap, but nobody for longer than a second', async () => {
  tap('send')
  removeSend()
  await nextTick()
  for (let taps = 0; taps < 4; taps++) {
    vi.advanceTimersByTime(300)
    tap('confirm')
  }
  expect(heard).toEqual(['send', 'confirm'])
})

it('ignores a quick tap that a busy phone handles late', async () => {
  tap('send')
  vi.advanceTimersByTime(300)
  const timeStamp = performance.now()
  removeSend()
  await nextTick()
  vi.advanceTimersByTime(900)
  tap('confirm', HERE, 1, timeStamp)
  expect(heard).toEqual(['send'])
})

it('ignores taps on rows that have just moved, and no others', async () => {
  tap('accept 1')
  removeRow()
  await nextTick()
  vi.advanceTimersByTime(3000)
  // The answer about another row comes later.
  removeRow()
  await nextTick()
  tap('accept 3', BELOW)
  expect(heard).toEqual(['accept 1'])
  tap('confirm', BELOW)
  tap('confirm', BELOW)
  expect(heard).toEqual(['accept 1', 'confirm', 'confirm'])
})

it.each([
  { what: 'what stays', tapped: 'send', change: removeRow },
  { what: 'what folds rows', tapped: 'fold', change: removeRow },
  { what: 'a field that was cleared', tapped: 'clear', change: () => main().firstChild!.remove() },
  { what: 'a row that is scrolled out of view', tapped: 'accept 1', change: scrollAway },
  { what: 'a button that was pressed by keyboard', tapped: 'send', detail: 0, change: cover },
])('takes the next tap at the place of $what', async ({ tapped, detail, change }) => {
  tap(tapped, HERE, detail)
  change()
  await nextTick()
  tap('accept 2')
  expect(heard).toEqual([tapped, 'accept 2'])
})

it('lets two taps leave two pages, but open nothing on the page below', async () => {
  tap('back')
  cover()
  await nextTick()
  tap('accept 2')
  tap('back')
  expect(heard).toEqual(['back', 'back'])
})

function scrollAway() {
  main().dispatchEvent(new Event('scroll'))
  removeRow()
}
