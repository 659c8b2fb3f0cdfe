import { fieldOf, listOf, type List } from './rows'
import { split } from './text'
import { attempt, check, equal, isRecord, toNumber, toText, type Row } from './utils'

export { child, sort, unique } from './rows'

/** The values of one field, leaving out rows without it. With `index`, an object of rows (or values) by that field. */
export function column<T, K extends keyof T>(rows: List<T>, field: K): T[K][]
export function column<T>(rows: List<T>, field: null | undefined | '', index: keyof T): Record<string, T>
export function column<T, K extends keyof T>(rows: List<T>, field: K, index: keyof T): Record<string, T[K]>
export function column(rows: List<unknown>, field?: PropertyKey | null, index?: PropertyKey): unknown {
  const values = listOf(rows).map((row) => (field || field === 0 ? fieldOf(row, field) : row))
  if (!index) return values.filter((value) => value !== undefined)
  return Object.fromEntries(values.map((value, at) => [toText(fieldOf(rows?.[at], index)), value]))
}

/** Groups the rows by a field's value or by a function's result, keeping their order. */
export function groupBy<T>(rows: List<T>, by: keyof T | ((row: T) => unknown)): Record<string, T[]> {
  const groups = new Map<string, T[]>()
  for (const row of listOf(rows)) {
    const name = toText(typeof by === 'function' ? by(row) : fieldOf(row, by))
    const group = groups.get(name)
    if (group) group.push(row)
    else groups.set(name, [row])
  }
  return Object.fromEntries(groups)
}

/** Parses the new names: "a as b" renames a field, "a is b" copies it, and "a" keeps it. */
function readNames(names: string | Record<string, string>): [from: string, to: string, keeps: boolean][] {
  if (isRecord(names)) return Object.entries(names).map(([from, to]) => [from, toText(to), from === to])
  return split(names).map((entry) => {
    const [from, word, to = from] = toText(entry).trim().split(/\s+/)
    return [from, to, to === from || word === 'is']
  })
}

/**
 * Renames fields in a record or in each record of a list. Other fields are kept, unless only the listed ones are
 * wanted.
 */
export function alias<R = Row>(
  rows: readonly object[],
  names: string | Record<string, string>,
  onlyListed?: boolean,
): R[]
export function alias<R = Row>(
  row: object | null | undefined,
  names: string | Record<string, string>,
  onlyListed?: boolean,
): R
export function alias(value: unknown, names: string | Record<string, string>, onlyListed = false): unknown {
  if (Array.isArray(value)) return value.map((row) => alias(row, names, onlyListed))
  if (!isRecord(value)) return {}
  const entries = readNames(names).filter(([from]) => Object.hasOwn(value, from))
  const moved = new Set(entries.filter(([, , keeps]) => !keeps).map(([from]) => from))
  const listed = new Set(entries.map(([from]) => from))
  const staying = Object.entries(value).filter(
    ([name]) => !moved.has(name) && (!onlyListed || listed.has(name)),
  )
  return Object.fromEntries([...staying, ...entries.map(([from, to]) => [to, value[from]])])
}

/** Whether a list or comma-separated text holds a value; ids match whether they are numbers or texts. */
export function includes(value: unknown, list: readonly unknown[] | string | null | undefined): boolean {
  return split(list).some((item) => toText(item) === toText(value))
}

/** Whether a list holds a value, or any one of several. */
export function in_array(value: unknown, list: readonly unknown[] | string | null | undefined): boolean {
  return Array.isArray(value) ? value.some((item) => includes(item, list)) : includes(value, list)
}

/** The numbers in a list. Anything else is left out: a missing mark isn't a mark of 0. */
function numbersOf(list: List<unknown>): number[] {
  return listOf(list)
    .filter((item) => toText(item).trim() !== '')
    .map(toNumber)
    .filter((number) => !Number.isNaN(number))
}

export function min(list: List<unknown>): number {
  const numbers = numbersOf(list)
  return numbers.length ? numbers.reduce((least, number) => Math.min(least, number)) : 0
}

export function max(list: List<unknown>): number {
  const numbers = numbersOf(list)
  return numbers.length ? numbers.reduce((most, number) => Math.max(most, number)) : 0
}

/** Adds up the items, or each row's `field`. */
export function sum<T>(list: List<T>, field?: keyof T): number {
  const values = field === undefined ? list : listOf(list).map((row) => fieldOf(row, field))
  return numbersOf(values).reduce((total, number) => total + number, 0)
}

export function average(list: List<unknown>): number {
  const numbers = numbersOf(list)
  return numbers.length ? sum(numbers) / numbers.length : 0
}

/** The rows by a field's value. If several have the same value, the last one counts. */
export function arrToMap<T, K extends keyof T>(rows: List<T>, field: K): Map<T[K], T> {
  return new Map(listOf(rows).map((row) => [fieldOf(row, field), row]))
}

/** Copies the source's values to the target, but only for fields that the target already has. */
export function cover<T extends object>(target: T, source: object | null | undefined): T {
  if (!isRecord(target) || !isRecord(source)) return target
  const fields = Object.entries(source).filter(
    ([name, value]) => Object.hasOwn(target, name) && value !== undefined,
  )
  return { ...target, ...Object.fromEntries(fields) }
}

export function equalArr(a: List<unknown>, b: List<unknown>): boolean {
  return Array.isArray(a) && Array.isArray(b) && equal(a, b)
}

/** The value at a path such as "vuex_user.userInfo", or undefined where a step is missing. */
export function get(record: unknown, path: string): unknown {
  return split(path, '.').reduce<unknown>(
    (value, step) => (check(value, 'quote') && Object.hasOwn(value, step) ? fieldOf(value, step) : undefined),
    record,
  )
}

/** Splits the list into pieces of the same size. */
export function lenes<T>(list: List<T>, size: number): T[][] {
  const step = Math.max(1, Math.floor(toNumber(size)) || 1)
  const items = listOf(list)
  return Array.from({ length: Math.ceil(items.length / step) }, (_, at) =>
    items.slice(at * step, (at + 1) * step),
  )
}

/** The items in random order. */
export function shuffle<T>(list: List<T>): T[] {
  const items = [...listOf(list)]
  for (let last = items.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1))
    ;[items[last], items[other]] = [items[other], items[last]]
  }
  return items
}

/** Different random whole numbers from a range such as "1-40": as many as `count`, or all of them. */
export function random(range: string, count = 0): number[] {
  const [, from, to] = /^(\d+)-(\d+)$/.exec(toText(range)) ?? []
  const length = Math.max(0, toNumber(to) - toNumber(from) + 1) || 0
  // A range too large for an array gives an empty list.
  const numbers = attempt(() => shuffle(Array.from({ length }, (_, at) => Number(from) + at)), [])
  return toNumber(count) > 0 ? numbers.slice(0, toNumber(count)) : numbers
}
