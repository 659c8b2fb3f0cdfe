import { beforeEach, expect, it, vi } from 'vitest'
import './double-tap'

/** In px. The buttons lie in one column; those of a covered page are nowhere. */
const HEIGHT = 60
const buttons = () => [...document.querySelectorAll('button')].filter((button) => !button.closest('[inert]'))
const place = (id: string) => HEIGHT * (buttons().findIndex((button) => button.id === id) + 0.5)
document.elementFromPoint = (_x, y) => buttons()[Math.floor(y / HEIGHT)] ?? null

/** The ids of the buttons that were tapped with success. */
let heard: string[] = []

/** Taps whatever is at that height. */
function tapAt(y: number, { detail = 1, timeStamp = performance.now() } = {}) {
  for (const type of ['pointerdown', 'mousedown', 'click']) {
    const event = new PointerEvent(type, { clientX: 30, clientY: y, bubbles: true, cancelable: true, detail })
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    ;(document.elementFromPoint(30, y) ?? document.body).dispatchEvent(event)
  }
}

/** Changes the page, and waits for the next frame. */
async function then(change: () => unknown) {
  change()
  await Promise.resolve()
  vi.advanceTimersByTime(16)
}
const remove = (id: string) => () => document.getElementById(id)!.remove()
const cover = () => document.querySelector('main')!.toggleAttribute('inert')
const pushDown = () => document.querySelector('main')!.prepend(document.createElement('button'))

beforeEach(async () => {
  vi.useFakeTimers()
  document.body.innerHTML = `<main><button id="back" aria-label="返回"></button><button id="send">send</button><ul>
    ${[1, 2, 3, 4].map((row) => `<li id="row${row}"><button id="accept${row}">accept</button></li>`).join('')}
    </ul><button id="next">next</button>
    <p role="slider"><button id="may1">1</button><button id="may2">2</button></p></main><button id="cancel">cancel</button><button id="confirm">confirm</button>`
  for (const button of document.querySelectorAll('button')) button.onclick = () => heard.push(button.id)
  // What the former test's last tap hit is gone, too.
  await then(() => vi.advanceTimersByTime(2000))
  tapAt(2000)
  heard = []
  return () => vi.useRealTimers()
})

it.each([
  { what: 'something else', change: remove('send') },
  { what: 'another page', change: cover },
  { what: 'what has moved', change: pushDown },
])('ignores quick taps on $what at the place of the last one', async ({ change }) => {
  const y = place('send')
  tapAt(y)
  // On a slow line, it takes a while.
  vi.advanceTimersByTime(3000)
  await then(change)
  vi.advanceTimersByTime(400)
  tapAt(y)
  expect(heard).toEqual(['send'])
  vi.advanceTimersByTime(450)
  tapAt(y)
  expect(heard).toHaveLength(2)
})

it.each([
  { what: 'counts for who does so steadily', reply: 300, pause: 300, counts: true },
  { what: 'is ignored while the finger was on its way', reply: 3000, pause: 250, counts: false },
  { what: 'is ignored as a double tap', reply: 0, pause: 350, counts: false },
])('a tap on the same button of the next row $what', async ({ reply, pause, counts }) => {
  const y = place('accept1')
  tapAt(y)
  vi.advanceTimersByTime(reply)
  await then(remove('row1'))
  vi.advanceTimersByTime(pause)
  tapAt(y)
  expect(heard).toEqual(counts ? ['accept1', 'accept2'] : ['accept1'])
})

it('ignores a second tap on the next question, which has the same buttons', async () => {
  const ask = (question: string) => {
    document.body.innerHTML = `<p role="alertdialog">${question}<button>ok</button></p>`
    document.querySelector('button')!.onclick = () => heard.push(question)
  }
  ask('clear')
  tapAt(HEIGHT / 2)
  await then(() => ask('for ever'))
  vi.advanceTimersByTime(430)
  tapAt(HEIGHT / 2)
  expect(heard).toEqual(['clear'])
})

it('soon opens a field whose button to clear it has gone, as people saw it there', async () => {
  const y = place('send')
  const clear = document.createElement('a')
  clear.href = '#'
  document.getElementById('send')!.append(clear)
  const find = vi.spyOn(document, 'elementFromPoint').mockReturnValue(clear)
  tapAt(y)
  find.mockRestore()
  await then(() => clear.remove())
  vi.advanceTimersByTime(400)
  tapAt(y)
  expect(heard).toEqual(['send', 'send'])
})

it('ignores a third tap, but nobody for longer than a second', async () => {
  const y = place('send')
  tapAt(y)
  await then(remove('send'))
  for (let taps = 0; taps < 4; taps++) {
    vi.advanceTimersByTime(300)
    tapAt(y)
  }
  expect(heard).toHaveLength(2)
})

it('ignores a quick tap that a busy phone handles late', async () => {
  const y = place('send')
  tapAt(y)
  vi.advanceTimersByTime(300)
  const timeStamp = performance.now()
  await then(remove('send'))
  vi.advanceTimersByTime(900)
  tapAt(y, { timeStamp })
  expect(heard).toEqual(['send'])
})

it('ignores a finger on its way to a row that has just moved up, but not to the others', async () => {
  tapAt(place('accept2'))
  tapAt(place('accept4'))
  await then(remove('row2'))
  tapAt(place('accept3'))
  tapAt(place('accept1'))
  tapAt(place('next'))
  vi.advanceTimersByTime(300)
  tapAt(place('accept3'))
  expect(heard).toEqual(['accept2', 'accept4', 'accept1', 'next', 'accept3'])
})

const scroll = () => document.querySelector('ul')!.dispatchEvent(new Event('scroll'))

it.each([
  { what: 'to its end, which then moves down', change: scroll },
  { what: 'on a bad line, when several leave at once', change: remove('row4') },
])('ignores a finger on its way to a row above the one that has left a list $what', async ({ change }) => {
  tapAt(place('accept3'))
  await then(remove('row3'))
  await then(change)
  tapAt(place('accept1'))
  tapAt(place('send'))
  expect(heard).toEqual(['accept3', 'send'])
})

it('ignores a finger on its way to a row that has moved up, also if people have scrolled since the last tap', async () => {
  tapAt(place('accept1'))
  await then(scroll)
  await then(remove('row1'))
  tapAt(place('accept3'))
  expect(heard).toEqual(['accept1'])
})

it('takes a tap on a row when scrolling has just removed those out of view, but not when one leaves later', async () => {
  tapAt(place('send'))
  await then(() => {
    scroll()
    remove('row1')()
  })
  tapAt(place('accept3'))
  tapAt(place('send'))
  await then(scroll)
  await then(remove('row2'))
  tapAt(place('accept4'))
  expect(heard).toEqual(['send', 'accept3', 'send'])
})

it.each([
  { what: 'what stays', tapped: 'send', change: remove('row1') },
  { what: 'a row that is scrolled out of view', tapped: 'accept1', change: scrollAway },
  { what: 'a wheel that turns', tapped: 'may1', change: remove('may1') },
  { what: 'a question that closed before one scrolled', tapped: 'send', change: swipeAfterwards },
  { what: 'what typing has brought there', tapped: 'send', change: type },
  { what: 'what had gone before one typed', tapped: 'send', change: typeAfterwards },
  { what: 'a button that was pressed by keyboard', tapped: 'send', detail: 0, change: cover },
])('takes the next tap at the place of $what', async ({ tapped, detail, change }) => {
  const y = place(tapped)
  tapAt(y, { detail })
  await then(change)
  tapAt(y)
  expect(heard).toHaveLength(2)
})

it('lets two taps leave two pages, but open nothing on the page below', async () => {
  const y = place('back')
  tapAt(y)
  await then(() => {
    const back = document.getElementById('back')!
    const nextBack = back.cloneNode() as HTMLElement
    nextBack.onclick = back.onclick
    back.replaceWith(nextBack)
  })
  tapAt(y)
  await then(remove('back'))
  tapAt(y)
  expect(heard).toEqual(['back', 'back'])
})

function scrollAway() {
  scroll()
  remove('row1')()
}

/** The browser takes the finger over when it begins to scroll. */
async function swipeAfterwards() {
  await then(remove('send'))
  document.querySelector('ul')!.dispatchEvent(new Event('pointercancel'))
}

const input = () =>
  document.querySelector('main')!.dispatchEvent(new InputEvent('beforeinput', { bubbles: true }))

function type() {
  input()
  remove('send')()
}

async function typeAfterwards() {
  remove('send')()
  await Promise.resolve()
  input()
}
