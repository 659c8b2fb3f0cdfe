/** Reads lists that may arrive as arrays, as JSON text, or not at all. Anything else counts as an empty list. */
import { isRecord, parse, type Row } from '@/lib/utils'

export function listIn<Item>(stored: string | Item[] | undefined): Item[]
export function listIn(stored: unknown): unknown[]
export function listIn(stored: unknown): unknown[] {
  const list = parse<unknown>(stored, [])
  return Array.isArray(list) ? list : []
}

/** The list's entries that are objects. */
export function rowsIn<Entry>(stored: Entry[] | undefined): Entry[]
export function rowsIn<Entry = Row>(stored: unknown): Entry[]
export function rowsIn(stored: unknown): unknown[] {
  return listIn(stored).filter(isRecord)
}
