/** Elements that can have the focus. */
const CONTROL = 'a[href], button, input, textarea, select, [tabindex="0"], [contenteditable="true"]'
const TYPED = 'input, textarea, [contenteditable="true"]'

/** In ms. How long a page or layer that opens or closes may need to take the focus. */
const SETTLE_TIME = 100

let used: HTMLElement | undefined
/** The last known positions of controls, since a control may have been removed when its position is needed. */
const places = new WeakMap<HTMLElement, DOMRect>()
/** The elements below each open layer, which can't be reached. */
const covers = new Set<HTMLElement[]>()
/** Elements that stay accessible below a layer, such as the toasts for screen readers. */
const uncovered = new WeakSet<Element>()

function note({ target }: Event): void {
  const control = target instanceof Element ? target.closest<HTMLElement>(CONTROL) : undefined
  if (!control) return
  used = control
  places.set(control, control.getBoundingClientRect())
}
// Safari doesn't focus a tapped button, so listen to taps, too.
for (const type of ['focusin', 'pointerdown', 'click']) addEventListener(type, note, true)

const isOutOfUse = (control: HTMLElement) =>
  !control.isConnected || control.matches(':disabled, [inert] *') || !control.getClientRects().length

/**
 * When the focused control is removed or disabled, moves the focus to one nearby. Safari sends no other event for it.
 */
addEventListener('focusout', ({ target, relatedTarget }) => {
  if (relatedTarget || !(target instanceof HTMLElement)) return
  const place = target.getBoundingClientRect()
  // The control was scrolled out of view, and the list removed its row: don't scroll back to it.
  if (place.bottom < 0 || place.top > innerHeight) return
  if (place.height) places.set(target, place)
  setTimeout(() => {
    const { activeElement, body } = target.ownerDocument
    if (activeElement === body && isOutOfUse(target)) focusNear(target)
  }, SETTLE_TIME)
})

/** The distance between two boxes. */
function gapBetween(a: DOMRect, b: DOMRect): number {
  const across = Math.max(a.left - b.right, b.left - a.right, 0)
  return Math.hypot(across, Math.max(a.top - b.bottom, b.top - a.bottom, 0))
}

/** Focuses the control nearest to where this one was, except text fields, which would open the keyboard. */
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

/** Whether the phone's keyboard is open. It closes when the field loses the focus. */
export function isTyping(): boolean {
  return Boolean(document.activeElement?.matches(TYPED)) && matchMedia('(pointer: coarse)').matches
}

/**
 * After something has closed, returns the focus to the control that had opened it, or to one nearby. Does nothing if
 * the focus has already moved elsewhere.
 */
export function returnTo(control: HTMLElement | undefined, closing?: Element | null): void {
  const { activeElement: now, body } = document
  if (!control || (now && now !== body && !closing?.contains(now))) return
  // Focusing a text field would open the phone's keyboard.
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
 * Makes everything below a layer inaccessible to taps, keyboards and screen readers, until the returned function is
 * called. What the layer opens above itself remains accessible.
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
