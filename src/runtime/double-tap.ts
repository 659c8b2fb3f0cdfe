/**
 * People tap twice when nothing happens at once. The second tap would hit what has appeared there meanwhile, such as a
 * question, and decide something that nobody has read. So when the control that was tapped last is gone or covered, taps
 * at its place are ignored for a moment.
 */
import { clock, type Timer } from './clock'
import { keepUncovered } from './focus'

/** In ms. */
const DOUBLE_TAP_TIME = 500
/** In px. Both taps of a double tap are within a square of this size. */
const REACH = 60
const ROW = 'li, tr, .qor-cell'
/** People tap it quickly to leave several pages, and it decides nothing. */
const BACK = '[aria-label="返回"]'
/** What opens, chooses or switches can be tapped again at once, also if it shows and hides rows below itself. */
const TOGGLE = '[aria-expanded], [aria-pressed], [aria-checked]'

let tapped: Element | null = null
/** The list in which the last tap was. */
let list: Element | null | undefined
let x = 0
let y = 0
let timer: Timer | undefined

const shield = document.createElement('div')
shield.style.cssText = `position:fixed;z-index:9999;width:${REACH}px;transform:translate(-50%,-50%)`
keepUncovered(shield)
// Leave the focus where it is.
shield.addEventListener('mousedown', (event) => event.preventDefault())
// Only taps are ignored: a swipe that begins here scrolls what is below.
shield.addEventListener('touchstart', () => (shield.style.pointerEvents = 'none'), { passive: true })
shield.addEventListener('touchend', (event) => {
  shield.style.pointerEvents = ''
  if (event.cancelable) event.preventDefault()
})

function raiseShield(top: string, height: string): void {
  Object.assign(shield.style, { left: `${x}px`, top, height, pointerEvents: '' })
  document.body.append(shield)
  clock.clearTimeout(timer)
  timer = clock.setTimeout(() => shield.remove(), DOUBLE_TAP_TIME)
}

const changes = new MutationObserver((records) => {
  const isGone = !tapped?.isConnected || tapped.closest('[inert]')
  if (isGone) changes.disconnect()
  // When a row leaves, the next ones move up, also under a finger that is on its way to one of them.
  if (records.some(({ target, removedNodes }) => target === list && removedNodes.length))
    raiseShield('50%', '100%')
  else if (isGone) raiseShield(`${y}px`, `${REACH}px`)
})

function onTap({ target, detail, clientX, clientY }: MouseEvent): void {
  // Keyboards and scripts press a control, not a place on the screen.
  if (!detail || target === shield || !(target instanceof Element)) return
  changes.disconnect()
  tapped = target.closest('button, a, [tabindex]')
  if (!tapped || tapped.matches(BACK)) return
  list = tapped.matches(TOGGLE) ? null : tapped.closest(ROW)?.parentElement
  x = clientX
  y = clientY
  changes.observe(document.body, { childList: true, subtree: true, attributeFilter: ['inert'] })
}
addEventListener('click', onTap, true)

/** Long lists also remove rows that are scrolled out of view. */
function onScroll({ target }: Event): void {
  if (target instanceof Node && target.contains(tapped)) changes.disconnect()
}
addEventListener('scroll', onScroll, true)
