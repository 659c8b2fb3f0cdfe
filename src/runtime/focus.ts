/** What a person can stand on with a keyboard or a screen reader. */
const CONTROL = 'a[href], button, input, textarea, select, [tabindex="0"], [contenteditable="true"]'
const TYPED = 'input, textarea, [contenteditable="true"]'

let used: HTMLElement | undefined
/** What is out of reach below each open layer. */
const covers = new Set<HTMLElement[]>()
/** Speaks over everything, such as the place of the toasts. */
const uncovered = new WeakSet<Element>()

function note({ target }: Event): void {
  const control = target instanceof Element ? target.closest<HTMLElement>(CONTROL) : undefined
  if (control) used = control
}
// Safari gives a tapped button no focus, so that alone doesn't tell.
for (const type of ['focusin', 'pointerdown', 'click']) addEventListener(type, note, true)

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

/** Leads from what closes back to the control that had opened it, unless the focus has gone elsewhere already. */
export function returnTo(control: HTMLElement | undefined, closing?: Element | null): void {
  const { activeElement: now, body } = document
  if (!control || (now && now !== body && !closing?.contains(now))) return
  // A field would bring the phone's keyboard back up.
  if (control.matches(TYPED) && matchMedia('(pointer: coarse)').matches) return
  control.focus({ preventScroll: true })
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
