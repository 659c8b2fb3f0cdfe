import { keyOf } from './keys'

interface Seen {
  key: number
  /** Its position in the list. */
  index: number
  /** Its distance from the list's top edge, in px. */
  top: number
}

/** The visible rows from top to bottom. Empty if the list is at its top, where new rows should push the others down. */
export function rowsInSight(scroller: Element): Seen[] {
  if (scroller.scrollTop <= 0) return []
  const edge = scroller.getBoundingClientRect().top
  return [...scroller.querySelectorAll<HTMLElement>('[data-key]')]
    .map((line) => ({ line, box: line.getBoundingClientRect() }))
    .filter(({ box }) => box.bottom > edge)
    .map(({ line, box }) => ({
      key: Number(line.dataset.key),
      index: Number(line.dataset.index),
      top: box.top - edge,
    }))
    .sort((a, b) => a.top - b.top)
}

/** The new position of the first visible row that still exists; undefined if it hasn't moved. */
export function movedTo(seen: Seen[], rows: object[]): Seen | undefined {
  const isAt = (index: number, key: number) => index in rows && keyOf(rows[index]) === key
  for (const row of seen) {
    if (isAt(row.index, row.key)) return undefined
    const index = rows.findIndex((_, place) => isAt(place, row.key))
    if (index >= 0) return { ...row, index }
  }
  return undefined
}
