/**
 * People tap twice when nothing happens at once. The second tap would hit what has come there meanwhile, such as a
 * question, and decide something that nobody has read. So a tap counts only if people could see what it hits: for a
 * moment after something else has come to the place of the last tap, taps there are ignored.
 */

/** In ms. Who taps again so soon after the last tap doesn't look. */
const DOUBLE_TAP_TIME = 400
/** In ms. Taps count again after this time, even if they go on as quickly. */
const LONGEST_PAUSE = 1000
/** In ms. Reading what has appeared takes longer than this. */
const READING_TIME = 450
/** In ms. A finger that is on its way can't be stopped sooner. */
const REACTION_TIME = 300
/** In px. */
const REACH = 30
const CONTROL = 'a, button, label, [tabindex], [role=option]'
/** It turns under the finger, and each tap on it is meant. */
const WHEEL = '[role=slider]'
const ROW = 'li, tr, .qor-cell'

let x = 0
let y = 0
let tappedAt = -Infinity
/** What was at the place when it was tapped, and what is there now. */
let tapped: Element | null = null
let present: Element | null = null
/** What surrounded it, such as the field around the button that clears it. */
let around: (EventTarget | null)[] = []
/** When something else came there, by the clock of the events' time stamps. */
let changedAt = -Infinity
/** The list that a row has left, and when. Those below move, also under a finger on its way to one of them. */
let list: Node | null = null
let leftAt = -Infinity
/** The row above. If there is none, or if several rows left one after the other, all may have moved. */
let above: Node | null = null
/** Whether something was scrolled in this frame. Long lists then remove rows out of view, which moves no others. */
let hasScrolled = false
/** Whether the finger that is on the screen came too soon. */
let isIgnored = false
let frame = 0

const changes = new MutationObserver((records) => {
  const removal = records.find(({ removedNodes: [row] }) => row instanceof Element && row.matches(ROW))
  if (removal && !hasScrolled) {
    above = list ? null : removal.previousSibling
    list = removal.target
    leftAt = performance.now()
  }
  // Only the next frame shows where everything is.
  frame ||= requestAnimationFrame(look)
})

function look(): void {
  frame = 0
  const found = find()
  if (found !== present) changedAt = performance.now()
  present = found
}

function find(): Element | null {
  const element = document.elementFromPoint(x, y)
  return element?.closest(WHEEL) ?? element?.closest(CONTROL) ?? element
}

/** Two questions may have the same buttons. */
const nameOf = (element: Element | null) =>
  element?.closest('[role=alertdialog]')?.textContent ??
  element?.getAttribute('aria-label') ??
  element?.textContent

const hasMoved = (target: Node) =>
  !!list?.contains(target) &&
  (!above || above.compareDocumentPosition(target) === Node.DOCUMENT_POSITION_FOLLOWING)

/** A busy phone handles a tap late, so the time that counts is when the finger came. */
function isTooSoon({ target, clientX, clientY, timeStamp: now }: MouseEvent): boolean {
  // Two taps may come within one frame.
  if (frame) look()
  if (Math.hypot(clientX - x, clientY - y) > REACH)
    return now - leftAt < REACTION_TIME && hasMoved(target as Node)
  if (present === tapped) return false
  const age = now - changedAt
  const name = nameOf(present)
  const isKnown = name === nameOf(tapped) || around.includes(present)
  // Two taps on it leave two pages.
  if (isKnown && name === '返回') return false
  return (
    age < (isKnown ? REACTION_TIME : READING_TIME) ||
    (age < LONGEST_PAUSE && now - tappedAt < DOUBLE_TAP_TIME)
  )
}

function onEvent(event: MouseEvent): void {
  const { type, detail, timeStamp, clientX, clientY } = event
  // Keyboards and scripts press a control, not a place on the screen.
  if (type === 'click' && !detail) return
  if (type === 'pointerdown') isIgnored = false
  // A quick finger can come down before the last tap has had its effect, so its click is judged as well.
  isIgnored ||= isTooSoon(event)
  if (isIgnored) {
    event.preventDefault()
    // It may also begin to swipe or drag.
    if (type !== 'pointerdown') event.stopImmediatePropagation()
  } else if (type === 'click') {
    x = clientX
    y = clientY
    tapped = present = find()
    around = event.composedPath()
    list = null
    changes.observe(document.body, { childList: true, subtree: true, attributes: true })
  } else return
  tappedAt = timeStamp
}
// A text field gets the focus before the click, which opens the phone's keyboard.
for (const type of ['pointerdown', 'mousedown', 'click'] as const) addEventListener(type, onEvent, true)

// Whoever scrolls or types looks at what comes to the place of the last tap, so the place to watch goes off the screen.
// When a finger begins to scroll, the browser takes it over.
for (const type of ['pointercancel', 'wheel', 'beforeinput'] as const)
  addEventListener(type, () => (x = -innerWidth), true)

function onScroll({ target }: Event): void {
  // At its end, a list that gets shorter moves down. Tabs scroll as well, but then people go on to the next one there.
  if ((target as Node).contains(list)) above = null
  else if ((target as Node).contains(present)) x = -innerWidth
  hasScrolled = true
  requestAnimationFrame(() => (hasScrolled = false))
}
addEventListener('scroll', onScroll, true)
