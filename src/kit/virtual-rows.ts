import { nextTick, watch, type VNode } from 'vue'

/**
 * Forces the layout of a virtualizer's new rows, as a handler for `@vue:updated`. Safari may otherwise measure them too
 * early, with a height of 0, and the list would leave them out.
 */
export function layOutRows({ el }: VNode): void {
  if (el instanceof HTMLElement) el.getBoundingClientRect()
}

/** What is being tapped. What the tap changes at once is rendered before the timer ends. */
let tapped: EventTarget | null = null
function note({ target }: Event): void {
  tapped = target
  setTimeout(() => (tapped = null))
}
addEventListener('click', note, true)

const TYPED_IN = ':is(input, textarea, [contenteditable]):focus'

/** The visible rows from top to bottom, with their position in the list and their distance from the top edge in px. */
function rowsInSight(scroller: Element) {
  const edge = scroller.getBoundingClientRect().top
  return [...scroller.querySelectorAll<HTMLElement>('[data-key]')]
    .map((line) => ({ line, box: line.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > edge)
    .map(({ line, box }) => ({
      key: String(line.dataset.key),
      index: Number(line.dataset.index),
      top: box.top - edge,
      isHeld: (tapped instanceof Node && line.contains(tapped)) || line.querySelector(TYPED_IN) !== null,
    }))
    .sort((a, b) => a.top - b.top)
}

interface List<Row> {
  rows: () => Row[]
  keyOf: (row: Row) => unknown
  scroller: () => Element | null | undefined
  scrollTo: (index: number, options: { offset: number }) => void
}

/**
 * Keeps the visible rows in place when others are added or removed above them. A heading that opens one group of rows and
 * closes another stays under the finger, and the field in which somebody types stays where it is. Rows need their key as
 * `data-key`, and their position as `data-index`.
 *
 * Returns a function for the virtualizer's `keep-mounted`: the position of the row with the focus. It would be unmounted
 * before the list has scrolled to its new place, and somebody may be typing in it.
 */
export function keepInPlace<Row>({ rows, keyOf, scroller, scrollTo }: List<Row>): () => number[] {
  watch(
    () => [rows(), rows().length],
    () => {
      const box = scroller()
      const seen = box ? rowsInSight(box) : []
      void nextTick(() => {
        const places = new Map(rows().map((row, index) => [String(keyOf(row)), index]))
        const staying = seen.flatMap((row) => {
          const index = places.get(row.key)
          return index === undefined ? [] : { ...row, index, distance: Math.abs(index - row.index) }
        })
        // At the top of the list, new rows push the others down.
        const isAtTop = !seen[0]?.index && seen[0]?.top >= 0
        // If the first row has itself moved, for example to the top, the second one has moved less.
        const [steady] = isAtTop ? [] : staying.slice(0, 2).sort((a, b) => a.distance - b.distance)
        const kept = staying.find(({ isHeld }) => isHeld) ?? steady
        if (kept?.distance) scrollTo(kept.index, { offset: -kept.top })
      })
    },
  )
  return () => {
    const { key } = document.activeElement?.closest<HTMLElement>('[data-key]')?.dataset ?? {}
    return rows().flatMap((row, index) => (String(keyOf(row)) === key ? index : []))
  }
}
