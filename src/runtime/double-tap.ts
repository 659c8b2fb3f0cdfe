/**
 * People tap twice when nothing happens at once. The second tap would hit what has appeared there meanwhile, such as a
 * question, and decide something that nobody has read. So once the control that was tapped last is gone or covered, taps
 * at its place are ignored for a moment.
 */

/** In ms. It begins again with each ignored tap, as whoever taps twice may also tap three times. */
const PAUSE = 500
/** In ms. Taps count again after this time, even if they go on. */
const LONGEST_PAUSE = 2 * PAUSE
/** In px. */
const REACH = 30
const CONTROL = 'button, a, [tabindex], [role=option]'
const ROW = 'li, tr, .qor-cell'
/** Below another page or layer, in one that is closing, or a select whose list is open. */
const COVERED = '[inert], [class*=-leave-active], [role=combobox][aria-expanded=true]'
/** Two taps on it leave two pages. */
const BACK = '[aria-label="返回"]'
/** The next tap at its place is meant: it opens the field that was cleared. */
const CLEAR = '[aria-label="清除"]'

let tapped: Element | null = null
let x = 0
let y = 0
/** The list in which the last tap was. When a row leaves, the next ones move up, also under a finger on its way. */
let list: Element | null = null
/** When the control went, or a row of its list, by the clock of the events' time stamps. */
let changedAt = -Infinity
let ignoredAt = -Infinity

const changes = new MutationObserver((records) => {
  const isGone = !tapped?.isConnected || tapped.closest(COVERED)
  const hasMoved = records.some(({ target, removedNodes }) => target === list && removedNodes.length)
  // After the control's own row, others may leave that were tapped before.
  if (hasMoved) tapped = list
  else if (isGone) changes.disconnect()
  if (isGone || hasMoved) changedAt = performance.now()
})

/** A busy phone handles a tap late, so the time that counts is when the finger came. */
function isTooSoon({ clientX, clientY, timeStamp: now }: MouseEvent, target: Element): boolean | undefined {
  if (tapped?.matches(BACK) && target.closest(BACK)) return false
  const isNew = now - changedAt < PAUSE
  const isHere = Math.hypot(clientX - x, clientY - y) < REACH
  if (!isHere) return isNew && list?.contains(target)
  return isNew || (now - ignoredAt < PAUSE && now - changedAt < LONGEST_PAUSE)
}

function onTap(event: MouseEvent): void {
  const { type, target, detail, clientX, clientY } = event
  // Keyboards and scripts press a control, not a place on the screen.
  if (!detail || !(target instanceof Element)) return
  if (isTooSoon(event, target)) {
    ignoredAt = event.timeStamp
    event.preventDefault()
    event.stopImmediatePropagation()
  } else if (type === 'click') {
    changes.disconnect()
    changedAt = -Infinity
    tapped = target.closest(CONTROL)
    if (!tapped || tapped.matches(CLEAR)) return
    // What folds takes rows away, too, but nobody is surprised by that.
    list = tapped.matches('[aria-expanded]') ? null : (tapped.closest(ROW)?.parentElement ?? null)
    x = clientX
    y = clientY
    changes.observe(document.body, {
      childList: true,
      subtree: true,
      attributeFilter: ['inert', 'class', 'aria-expanded'],
    })
  }
}
addEventListener('click', onTap, true)
// It would give the focus to a text field, which opens the phone's keyboard.
addEventListener('mousedown', onTap, true)

/** Long lists also remove rows that are scrolled out of view. */
function onScroll({ target }: Event): void {
  if (target instanceof Node && target.contains(tapped)) changes.disconnect()
}
addEventListener('scroll', onScroll, true)
