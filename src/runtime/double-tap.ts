/**
 * People tap twice when nothing happens at once. The second tap would hit what has appeared there meanwhile, such as a
 * question, and decide something that nobody has read. So for a moment after something else has come to the place of the
 * last tap, taps there are ignored.
 */

/** In ms. It begins again with each ignored tap, as whoever taps twice may also tap three times. */
const PAUSE = 450
/** In ms. Taps count again after this time, even if they go on. */
const LONGEST_PAUSE = 1000
/** In px. */
const REACH = 30
const CONTROL = 'button, a, [tabindex], [role=option]'
const ROW = 'li, tr, .qor-cell'
/** In a layer that is closing, or a select whose list is open. */
const DONE = '[class*=-leave-active], [role=combobox][aria-expanded=true]'
/** What only shows and hides something can be tapped at once. */
const FOLDING = '[aria-expanded]:not([role=combobox])'
/** Two taps on it leave two pages. */
const BACK = '[aria-label="返回"]'
/** The next tap at its place is meant: it opens the field that was cleared. */
const CLEAR = '[aria-label="清除"]'

let tapped: Element | undefined
let x = 0
let y = 0
/** The list in which the last tap was. When a row leaves, the next ones move up, also under a finger on its way. */
let list: Element | null = null
/** When something else came to the place, or the list's rows moved, by the clock of the events' time stamps. */
let changedAt = -Infinity
let ignoredAt = -Infinity
/** Whether the finger that is on the screen came too soon. */
let isIgnored = false
let frame = 0

const changes = new MutationObserver((records) => {
  if (records.some(({ target, removedNodes }) => target === list && removedNodes.length))
    changedAt = performance.now()
  // Only the next frame shows where everything is.
  frame ||= requestAnimationFrame(look)
})

function look(): void {
  frame = 0
  if (!tapped || (tapped.contains(document.elementFromPoint(x, y)) && !tapped.closest(DONE))) return
  changedAt = performance.now()
  // Other rows of its list may leave later.
  if (list) tapped = list
  else changes.disconnect()
}

/** A busy phone handles a tap late, so the time that counts is when the finger came. */
function isTooSoon({ target, clientX, clientY, timeStamp: now }: MouseEvent): boolean {
  // Two taps may come within one frame.
  if (frame) look()
  const control = target instanceof Element && target.closest(CONTROL)
  if (control && (control.matches(FOLDING) || (control.matches(BACK) && tapped?.matches(BACK)))) return false
  const isNew = now - changedAt < PAUSE
  if (Math.hypot(clientX - x, clientY - y) > REACH) return isNew && !!list?.contains(target as Node)
  return isNew || (now - ignoredAt < PAUSE && now - changedAt < LONGEST_PAUSE)
}

function onTap({ target, clientX, clientY }: MouseEvent): void {
  changes.disconnect()
  changedAt = -Infinity
  if (!(target instanceof Element) || target.closest(CLEAR)) return
  // Tapping a label also clicks what belongs to it, which lies beside the place.
  tapped = target.closest('label') ?? target.closest(CONTROL) ?? target
  // What folds takes rows away, too, but nobody is surprised by that.
  list = tapped.matches(FOLDING) ? null : (tapped.closest(ROW)?.parentElement ?? null)
  x = clientX
  y = clientY
  changes.observe(document.body, { childList: true, subtree: true, attributes: true })
}

function onEvent(event: MouseEvent): void {
  const { type, detail, timeStamp } = event
  // Keyboards and scripts press a control, not a place on the screen.
  if (type === 'click' && !detail) return
  if (type === 'pointerdown') isIgnored = false
  // A quick finger can come down before the last tap has had its effect, so its click is judged as well.
  isIgnored ||= isTooSoon(event)
  if (isIgnored) {
    ignoredAt = timeStamp
    event.stopImmediatePropagation()
    event.preventDefault()
  } else if (type === 'click') onTap(event)
}
// Some controls don't wait for the click, and a text field gets the focus before it, which opens the phone's keyboard.
for (const type of ['pointerdown', 'mousedown', 'click'] as const) addEventListener(type, onEvent, true)

/** Lists move, and long ones also remove rows, when they are scrolled. */
function onScroll({ target }: Event): void {
  if (target instanceof Node && target.contains(tapped ?? null)) changes.disconnect()
}
addEventListener('scroll', onScroll, true)
