/** Lists that arrive as they are, as JSON text, or not at all. Whatever is no list counts as an empty one. */
import { isRecord, parse, type Row } from '@/lib/utils'

export function listIn<Item>(stored: string | Item[] | undefined): Item[]
export function listIn(stored: unknown): unknown[]
export function listIn(stored: unknown): unknown[] {
  const list = parse<unknown>(stored, [])
  return Array.isArray(list) ? list : []
}

/** The list's records alone. */
export function rowsIn<Entry>(stored: Entry[] | undefined): Entry[]
export function rowsIn<Entry = Row>(stored: unknown): Entry[]
export function rowsIn(stored: unknown): unknown[] {
  return listIn(stored).filter(isRecord)
}
