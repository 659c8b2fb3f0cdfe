// List helpers needed by the first screen. `arr.ts` exports all of them.
import { split } from './text'
import { empty, isRecord, toNumber, toText } from './utils'

export type List<T> = readonly T[] | null | undefined
/** Field names, as a list or as a text joined by ",". */
type Names = string | readonly string[]

export const listOf = <T>(list: List<T>): readonly T[] => (Array.isArray(list) ? list : [])

/** Removes duplicates: equal items, or rows with the same value in `key`, of which the first or the last is kept. */
export function unique<T>(list: List<T>, key?: keyof T, keep: 'first' | 'last' = 'first'): T[] {
  const kept = new Map<unknown, T>()
  const items = keep === 'last' ? [...listOf(list)].reverse() : listOf(list)
  for (const item of items) {
    const value = key ? fieldOf(item, key) : item
    if (!kept.has(value)) kept.set(value, item)
  }
  return keep === 'last' ? [...kept.values()].reverse() : [...kept.values()]
}

type Comparator<T> = (a: T, b: T, keys: string[]) => number

/** A row's field, or undefined if the row isn't an object. */
export function fieldOf(row: unknown, name: PropertyKey) {
  return typeof row === 'object' && row !== null ? Reflect.get(row, toText(name)) : undefined
}

function compareRows(a: unknown, b: unknown, keys: string[], orders: string[]): number {
  for (const [at, key] of keys.entries()) {
    const turn = orders[at] === 'desc' ? -1 : 1
    const [left, right] = [fieldOf(a, key), fieldOf(b, key)]
    if (left > right) return turn
    if (left < right) return -turn
  }
  return 0
}

function compareTexts(a: unknown, b: unknown): number {
  const [left, right] = [toText(a), toText(b)]
  return left === right ? 0 : left > right ? 1 : -1
}

/**
 * With keys or a comparator, returns a sorted copy. Without, sorts the list itself: by value if all items are numbers,
 * otherwise as text.
 */
export function sort<T>(list: List<T>, keys?: Names | null, orders?: Names | Comparator<T>): T[] {
  if (!Array.isArray(list)) return []
  const names = split(keys)
  if (typeof orders === 'function') return [...list].sort((a, b) => orders(a, b, names))
  if (names.length) {
    const turns = split(orders)
    return [...list].sort((a, b) => compareRows(a, b, names, turns))
  }
  if (Array.isArray(keys)) return []
  if (!list.every((item) => !Number.isNaN(toNumber(item)))) return list.sort(compareTexts)
  const turn = orders === 'desc' ? -1 : 1
  return list.sort((a, b) => turn * (toNumber(a) - toNumber(b)))
}

/** A copy of a record, or of each item in a list, with only the given keys or with all others. */
export function child<T extends object>(
  value: readonly T[],
  keys: string,
  mode?: 'only' | 'except',
): Partial<T>[]
export function child<T extends object>(value: T, keys: string, mode?: 'only' | 'except'): Partial<T>
export function child(value: unknown, keys: unknown, mode?: string): unknown
export function child(value: unknown, keys: unknown, mode = 'only'): unknown {
  if (empty(value, false)) return {}
  if (typeof keys !== 'string') return Array.isArray(value) ? [] : {}
  if (!keys) return value
  const names = new Set(split(keys))
  const kept = (name: string | number) => names.has(String(name)) !== (mode === 'except')
  const pick = (item: unknown): unknown => {
    if (Array.isArray(item)) return item.filter((_, index) => kept(index))
    return isRecord(item) ? Object.fromEntries(Object.entries(item).filter(([name]) => kept(name))) : item
  }
  const nested = Array.isArray(value) && value.every((item) => Array.isArray(item) || isRecord(item))
  return nested ? value.map(pick) : pick(value)
}
