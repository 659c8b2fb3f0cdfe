/** Margins in px that enlarge the visible area; negative ones reduce it. */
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

// Elements with the same margins share an observer, as a list may have 500 pictures.
const watches = new Map<string, Watch>()

function watchFor(margins: string): Watch {
  const known = watches.get(margins)
  if (known) return known
  const waiting: Watch['waiting'] = new Map()
  const report = (entries: IntersectionObserverEntry[]) => {
    for (const { isIntersecting, target } of entries) if (isIntersecting) waiting.get(target)?.()
  }
  // Pages scroll inside an element, whose area only `scrollMargin` enlarges.
  const options: IntersectionObserverInit = { rootMargin: margins, scrollMargin: margins }
  const watch = { observer: new IntersectionObserver(report, options), waiting }
  watches.set(margins, watch)
  return watch
}

/** Calls `seen` once, as soon as the element is visible. Returns the function that cancels it. */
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
