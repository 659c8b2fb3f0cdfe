import { toRaw } from 'vue'

const keys = new WeakMap<object, number>()
let lastKey = 0

/** A unique key for a row, even if its id is missing or occurs twice. */
export function keyOf(row: object): number {
  const raw = toRaw(row)
  const key = keys.get(raw) ?? ++lastKey
  keys.set(raw, key)
  return key
}

export function idOf(row: object): unknown {
  return 'id' in row ? row.id : undefined
}

/** Passes the keys of replaced rows on to the new ones with the same ids. */
export function passKeys(shown: object[], fresh: object[]): void {
  const staying = new Set(fresh.map(toRaw))
  const replaced = shown.filter((row) => !staying.has(toRaw(row)))
  const known = new Map(replaced.map((row) => [idOf(row), keyOf(row)]))
  for (const row of fresh) {
    const id = idOf(row)
    const key = known.get(id)
    if (id === undefined || key === undefined || keys.has(toRaw(row))) continue
    keys.set(toRaw(row), key)
    known.delete(id)
  }
}

/** Removes rows that are already loaded. They come twice if rows on the service move from one page to another. */
export function onlyNew<Row extends object>(held: object[], rows: Row[]): Row[] {
  const ids = new Set(held.map(idOf))
  return rows.filter((row) => idOf(row) === undefined || !ids.has(idOf(row)))
}
