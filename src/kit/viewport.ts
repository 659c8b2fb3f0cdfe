/** Margins in px by which the screen counts as larger (or, below 0, smaller). */
export interface Margins {
  top?: number
  right?: number
  bottom?: number
  left?: number
}

interface Watch {
  observer: IntersectionObserver
  waiting: Map<Element, () => void>
}

// A list of 500 pictures shares one observer.
const watches = new Map<string, Watch>()

function watchFor(margins: string): Watch {
  const known = watches.get(margins)
  if (known) return known
  const waiting: Watch['waiting'] = new Map()
  const report = (entries: IntersectionObserverEntry[]) => {
    for (const { isIntersecting, target } of entries) if (isIntersecting) waiting.get(target)?.()
  }
  // Pages scroll in a box of their own, which only scrollMargin widens.
  const options: IntersectionObserverInit = { rootMargin: margins, scrollMargin: margins }
  const watch = { observer: new IntersectionObserver(report, options), waiting }
  watches.set(margins, watch)
  return watch
}

/** Calls once as soon as the element is in view; gives the function that ends the waiting. */
export function whenInView(element: Element, seen: () => void, margins: Margins = {}): () => void {
  const { top = 0, right = 0, bottom = 0, left = 0 } = margins
  const { observer, waiting } = watchFor(`${top}px ${right}px ${bottom}px ${left}px`)
  const end = () => {
    if (waiting.delete(element)) observer.unobserve(element)
  }
  waiting.set(element, () => {
    end()
    seen()
  })
  observer.observe(element)
  return end
}
