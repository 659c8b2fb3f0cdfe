import { beforeEach, expect, it, vi } from 'vitest'
import './double-tap'

/** In px. The buttons lie in one column; those of a covered page are nowhere. */
const HEIGHT = 60
const buttons = () => [...document.querySelectorAll('button')].filter((button) => !button.closest('[inert]'))
document.elementFromPoint = (_x, y) => buttons()[Math.floor(y / HEIGHT)] ?? document.body

let heard: string[] = []
let last = 0

/** Taps a button where it is, or where it was tapped last, as if it had come there. */
function tap(name: string, { y = last, detail = 1, timeStamp = performance.now() } = {}) {
  const button = buttons().find(({ textContent }) => textContent === name)!
  last = y
  for (const type of ['pointerdown', 'mousedown', 'click']) {
    const event = new PointerEvent(type, { clientX: 30, clientY: y, bubbles: true, cancelable: true, detail })
    button.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
  }
}
const placeOf = (name: string) => ({
  y: HEIGHT * (buttons().findIndex(({ textContent }) => textContent === name) + 0.5),
})

/** Changes the page, and waits for the next frame. */
async function then(change: () => unknown) {
  change()
  await Promise.resolve()
  vi.advanceTimersByTime(16)
}
const main = () => document.querySelector('main')!
const removeRow = () => document.querySelector('li')!.remove()
const removeSend = () => document.querySelector('.send')!.remove()
const cover = () => main().toggleAttribute('inert')
const open = () => document.querySelector('[role=combobox]')!.setAttribute('aria-expanded', 'true')
const close = () => main().classList.add('layer-leave-active')
const pushDown = () => main().prepend(document.createElement('button'))

beforeEach(async () => {
  vi.useFakeTimers()
  document.body.innerHTML = `<main><button aria-label="返回">back</button><button aria-label="清除">clear</button>
    <button role="combobox" aria-expanded="false">choose</button>
    <button class="send">send</button><ul><li><button>accept 1</button></li><li><button>accept 2</button></li>
    <li><button>accept 3</button></li></ul><button aria-expanded="true">fold</button></main>
    <button>confirm</button>`
  for (const button of document.querySelectorAll('button'))
    button.onclick = () => heard.push(button.textContent)
  // What the former test's last tap hit is gone, too.
  await then(() => vi.advanceTimersByTime(2000))
  tap('confirm', { y: 2000 })
  heard = []
  return () => vi.useRealTimers()
})

it.each([
  { what: 'is gone', tapped: 'send', change: removeSend },
  { what: 'is covered', tapped: 'send', change: cover },
  { what: 'is being closed', tapped: 'send', change: close },
  { what: 'has moved', tapped: 'send', change: pushDown },
  { what: 'has opened a list', tapped: 'choose', change: open },
  { what: 'was in a row that is gone', tapped: 'accept 1', change: removeRow },
  { what: 'was in a row that has moved up', tapped: 'accept 2', change: removeRow },
])('ignores quick taps at the place of what $what', async ({ tapped, change }) => {
  tap(tapped, placeOf(tapped))
  // On a slow line, it takes a while.
  vi.advanceTimersByTime(3000)
  await then(change)
  vi.advanceTimersByTime(400)
  tap('confirm')
  expect(heard).toEqual([tapped])
  vi.advanceTimersByTime(450)
  tap('confirm')
  expect(heard).toEqual([tapped, 'confirm'])
})

it('ignores a third tap, but nobody for longer than a second', async () => {
  tap('send', placeOf('send'))
  await then(removeSend)
  for (let taps = 0; taps < 4; taps++) {
    vi.advanceTimersByTime(300)
    tap('confirm')
  }
  expect(heard).toEqual(['send', 'confirm'])
})

it('ignores a quick tap that a busy phone handles late', async () => {
  tap('send', placeOf('send'))
  vi.advanceTimersByTime(300)
  const timeStamp = performance.now()
  await then(removeSend)
  vi.advanceTimersByTime(900)
  tap('confirm', { timeStamp })
  expect(heard).toEqual(['send'])
})

it('ignores taps on rows that have just moved, and no others', async () => {
  tap('accept 1', placeOf('accept 1'))
  await then(removeRow)
  vi.advanceTimersByTime(3000)
  // The answer about another row comes later.
  await then(removeRow)
  const elsewhere = { y: last + HEIGHT }
  tap('accept 3', elsewhere)
  expect(heard).toEqual(['accept 1'])
  tap('confirm', elsewhere)
  tap('confirm', elsewhere)
  expect(heard).toEqual(['accept 1', 'confirm', 'confirm'])
})

it.each([
  { what: 'what stays', tapped: 'send', change: removeRow },
  { what: 'a field that was cleared', tapped: 'clear', change: () => main().children[1].remove() },
  { what: 'a row that is scrolled out of view', tapped: 'accept 1', change: scrollAway },
  { what: 'a button that was pressed by keyboard', tapped: 'send', detail: 0, change: cover },
])('takes the next tap at the place of $what', async ({ tapped, detail, change }) => {
  tap(tapped, { ...placeOf(tapped), detail })
  await then(change)
  tap('confirm')
  expect(heard).toEqual([tapped, 'confirm'])
})

it('lets one fold and unfold at once what has moved under the finger', async () => {
  tap('accept 3', placeOf('accept 3'))
  await then(removeRow)
  tap('fold')
  expect(heard).toEqual(['accept 3', 'fold'])
})

it('lets two taps leave two pages, but open nothing on the page below', async () => {
  tap('back', placeOf('back'))
  await then(() => {
    const back = buttons()[0]
    const nextBack = back.cloneNode(true) as HTMLElement
    nextBack.onclick = back.onclick
    back.replaceWith(nextBack)
  })
  tap('accept 2')
  tap('back')
  expect(heard).toEqual(['back', 'back'])
})

function scrollAway() {
  main().dispatchEvent(new Event('scroll'))
  removeRow()
}
