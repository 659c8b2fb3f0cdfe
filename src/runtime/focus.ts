/** What a person can stand on with a keyboard or a screen reader. */
const CONTROL = 'a[href], button, input, textarea, select, [tabindex="0"], [contenteditable="true"]'
const TYPED = 'input, textarea, [contenteditable="true"]'

/** Until a layer or a page that opens or closes has taken the focus, in ms. */
const SETTLE_TIME = 100

let used: HTMLElement | undefined
/** Where the controls were when they were used: by then they may be gone. */
const places = new WeakMap<HTMLElement, DOMRect>()
/** What is out of reach below each open layer. */
const covers = new Set<HTMLElement[]>()
/** Speaks over everything, such as the place of the toasts. */
const uncovered = new WeakSet<Element>()

function note({ target }: Event): void {
  const control = target instanceof Element ? target.closest<HTMLElement>(CONTROL) : undefined
  if (!control) return
  used = control
  places.set(control, control.getBoundingClientRect())
}
// Safari gives a tapped button no focus, so that alone doesn't tell.
for (const type of ['focusin', 'pointerdown', 'click']) addEventListener(type, note, true)

const isOutOfUse = (control: HTMLElement) =>
  !control.isConnected || control.matches(':disabled, [inert] *') || !control.getClientRects().length

/** A control that goes or is switched off takes the focus with it. In Safari no event tells. */
addEventListener('focusout', ({ target, relatedTarget }) => {
  if (relatedTarget || !(target instanceof HTMLElement)) return
  const place = target.getBoundingClientRect()
  // A long list drops the rows that were scrolled away: whoever reads on must not be called back.
  if (place.bottom < 0 || place.top > innerHeight) return
  if (place.height) places.set(target, place)
  setTimeout(() => {
    const { activeElement, body } = target.ownerDocument
    if (activeElement === body && isOutOfUse(target)) focusNear(target)
  }, SETTLE_TIME)
})

/** How far apart two boxes are. */
function gapBetween(a: DOMRect, b: DOMRect): number {
  const across = Math.max(a.left - b.right, b.left - a.right, 0)
  return Math.hypot(across, Math.max(a.top - b.bottom, b.top - a.bottom, 0))
}

/** Focuses what is nearest to where a control was. A field might bring up the keyboard, or a list of suggestions. */
function focusNear(gone: HTMLElement): void {
  const place = places.get(gone)
  if (!place) return
  const others = [...gone.ownerDocument.querySelectorAll<HTMLElement>(CONTROL)]
    .filter((control) => control.tabIndex >= 0 && !control.matches(TYPED) && !isOutOfUse(control))
    .map((control) => ({ control, gap: gapBetween(control.getBoundingClientRect(), place) }))
    .sort((a, b) => a.gap - b.gap)
  others.some(({ control }) => hasTaken(control))
}

function hasTaken(control: HTMLElement): boolean {
  control.focus({ preventScroll: true })
  return control.ownerDocument.activeElement === control
}

/** The control that a person used last. */
export function usedControl(): HTMLElement | undefined {
  return used
}

export function firstControl(within: Element): HTMLElement | undefined {
  return within.querySelector<HTMLElement>(CONTROL) ?? undefined
}

/** The phone's keyboard is up, and goes away with the focus. */
export function isTyping(): boolean {
  return Boolean(document.activeElement?.matches(TYPED)) && matchMedia('(pointer: coarse)').matches
}

/**
 * Leads from what closes back to the control that had opened it, or to what is nearest to its place, unless the focus
 * has gone elsewhere already.
 */
export function returnTo(control: HTMLElement | undefined, closing?: Element | null): void {
  const { activeElement: now, body } = document
  if (!control || (now && now !== body && !closing?.contains(now))) return
  // A field would bring the phone's keyboard back up.
  if (control.matches(TYPED) && matchMedia('(pointer: coarse)').matches) return
  if (!hasTaken(control)) focusNear(control)
}

function isLower(element: Element): element is HTMLElement {
  return element instanceof HTMLElement && !uncovered.has(element)
}

function refresh(elements: HTMLElement[]): void {
  const covered = new Set([...covers].flat())
  for (const element of elements) element.inert = covered.has(element)
}

/**
 * Puts what lies below a layer out of reach for taps, keyboards and screen readers, until the returned function is
 * called. What the layer itself opens over it stays in reach.
 */
export function cover(layer: Element): () => void {
  const below = [...document.body.children].filter(isLower).filter((element) => !element.contains(layer))
  covers.add(below)
  refresh(below)
  return () => {
    if (covers.delete(below)) refresh(below)
  }
}

export function keepUncovered(element: Element): void {
  uncovered.add(element)
}
