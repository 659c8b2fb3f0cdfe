import { keyOf } from './keys'

interface Seen {
  key: number
  /** Its position in the list. */
  index: number
  /** How far below the upper edge it begins. */
  top: number
}

/** The rows in sight, from above; none at the very top, where new rows may push the others down. */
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

/** Where the first of them that is left stands now; nothing when it hasn't moved. */
export function movedTo(seen: Seen[], rows: object[]): Seen | undefined {
  const isAt = (index: number, key: number) => index in rows && keyOf(rows[index]) === key
  for (const row of seen) {
    if (isAt(row.index, row.key)) return undefined
    const index = rows.findIndex((_, place) => isAt(place, row.key))
    if (index >= 0) return { ...row, index }
  }
  return undefined
}
