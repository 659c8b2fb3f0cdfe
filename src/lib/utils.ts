import type { ComponentPublicInstance } from 'vue'
import { attempt, toNumber, toText } from './coerce'
import './globals'

export { attempt, toNumber, toText } from './coerce'
export { checkForm, plainMobile, type Format } from './formats'
export { debounce, doFn, throttle } from './gates'

export type Row = Record<string, unknown>

interface Kinds {
  string: string
  number: number
  boolean: boolean
  bool: boolean
  array: unknown[]
  object: Row
  map: Map<unknown, unknown>
  date: Date
  regexp: RegExp
  quote: object
}

function isAbsent(value: unknown): boolean {
  if (typeof value === 'string') return /^(?:null|undefined)$/i.test(value)
  return value === null || value === undefined
}

function isComponent(value: unknown): value is ComponentPublicInstance {
  if (typeof value !== 'object' || value === null || !('$' in value)) return false
  const inner = value.$
  if (typeof inner !== 'object' || inner === null) return false
  return (
    ('proxy' in inner && inner.proxy === value) || ('exposeProxy' in inner && inner.exposeProxy === value)
  )
}

/** Whether a value is a plain record, and not a component. */
export function isRecord(value: unknown): value is Row {
  return kindOf(value) === 'Object' && !isComponent(value)
}

/** The names of a record's own fields, except __proto__: setting that would change the prototype. */
function ownKeys(record: object): string[] {
  return Object.keys(record).filter((key) => key !== '__proto__')
}

function kindOf(value: unknown): string {
  if (typeof value === 'function') return 'Function'
  return isComponent(value) ? 'Object' : Object.prototype.toString.call(value).slice(8, -1)
}

function holdsNothing(value: unknown): boolean {
  if (isAbsent(value)) return true
  if (isComponent(value)) return false
  if (Array.isArray(value)) return value.length === 0
  if (value instanceof Map) return value.size === 0
  switch (kindOf(value)) {
    case 'Number':
    case 'Boolean':
      return !toNumber(value)
    case 'String':
      // `Number('')` is 0 as well, so blank texts count as empty.
      return toNumber(value) === 0
    case 'Object':
      return Object.values(Object(value)).every(holdsNothing)
    default:
      return false
  }
}

/**
 * Whether a value is empty: missing, "null", "undefined", 0, NaN, false, a blank text, a list or map without entries,
 * or a record that only contains such values. With `deep` false, only missing values count.
 */
export function empty(value: unknown, deep = true, missingOnly = false): boolean {
  if (missingOnly) return value === undefined
  if (!deep) return isAbsent(value)
  // A record that contains itself would recurse forever. It isn't empty.
  return attempt(() => holdsNothing(value), false)
}

export function emptySome(...values: unknown[]): boolean {
  return values.some((value) => empty(value))
}

export function emptyEvery(...values: unknown[]): boolean {
  return values.every((value) => empty(value))
}

function isJson(value: unknown): boolean {
  if (typeof value !== 'string') return false
  const decoded: unknown = attempt(() => JSON.parse(value), null)
  return typeof decoded === 'object' && decoded !== null
}

/** The type of a value, such as "Array" ('' if missing), or whether it has the given type, ignoring case. */
export function check(value: unknown): string
export function check<K extends keyof Kinds>(value: unknown, kind: K): value is Kinds[K]
export function check(value: unknown, kind: string): boolean
export function check(value: unknown, kind?: string): string | boolean {
  const absent = value === null || value === undefined
  if (!kind) return absent ? '' : kindOf(value)
  if (absent) return false
  switch (toText(kind).toLowerCase()) {
    case 'bool':
      return kindOf(value) === 'Boolean'
    case 'quote':
      return typeof value === 'object' || typeof value === 'function'
    case 'jsonstring':
      return isJson(value)
    default:
      return kindOf(value).toLowerCase() === toText(kind).toLowerCase()
  }
}

/** Converts a value to JSON. Texts are returned as they are; values without a JSON form give ''. */
export function stringify(value: unknown): string {
  if (value === null || value === undefined || isComponent(value)) return ''
  if (typeof value === 'string') return value
  const plain = value instanceof Map ? { __isMap: true, data: [...value] } : value
  return attempt(() => JSON.stringify(plain) ?? '', '')
}

/** Copies a record, or parses a JSON text. Returns the fallback if there is nothing to read. */
export function parse<T extends object>(value: T, fallback?: unknown): T
export function parse<T>(value: unknown, fallback?: T): T
export function parse(value: unknown, fallback: unknown = []): unknown {
  if (isAbsent(value)) return fallback
  if (isComponent(value)) return value
  return attempt(() => {
    const decoded: unknown = JSON.parse(stringify(value))
    if (check(decoded, 'object') && decoded.__isMap === true && Array.isArray(decoded.data)) {
      return new Map(decoded.data)
    }
    if (Array.isArray(decoded) && fallback instanceof Map)
      return attempt<unknown>(() => new Map(decoded), decoded)
    return decoded
  }, fallback)
}

const PLAIN_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+|\d\.\d+e\+\d+)$/

/** Converts a size to CSS: numbers other than 0 get the unit. */
export function unit(value: unknown = 'auto', suffix = 'px'): string {
  return toText(value)
    .split(' ')
    .map((part) => (toNumber(part) !== 0 && PLAIN_NUMBER.test(part) ? part + toText(suffix) : part))
    .join(' ')
}

function copy(value: unknown, copies: Map<unknown, unknown>): unknown {
  if (typeof value !== 'object' || value === null || isComponent(value)) return value
  if (copies.has(value)) return copies.get(value)
  if (value instanceof Date) return new Date(value)
  if (Array.isArray(value)) {
    const list: unknown[] = []
    copies.set(value, list)
    for (const item of value) list.push(copy(item, copies))
    return list
  }
  if (value instanceof Map) {
    const map = new Map<unknown, unknown>()
    copies.set(value, map)
    for (const [key, item] of value) map.set(copy(key, copies), copy(item, copies))
    return map
  }
  if (!isRecord(value)) return value
  const record: Row = {}
  copies.set(value, record)
  for (const key of ownKeys(value)) record[key] = copy(value[key], copies)
  return record
}

/** An independent deep copy. Functions, files and components are shared, not copied. */
export function clone<T>(value: T): T
export function clone(value: unknown): unknown {
  return attempt(() => copy(value, new Map()), value)
}

function mergeInto(target: Row, source: Row): void {
  for (const key of ownKeys(source)) {
    const held = target[key]
    const value = source[key]
    if (isRecord(held) && isRecord(value)) mergeInto(held, value)
    else target[key] = value
  }
}

/** A new record with the fields of all, later ones winning; records within records are merged too. */
export function merge<T extends object>(...records: T[]): T
export function merge(...records: unknown[]): Row {
  const merged: Row = {}
  for (const record of records.filter(isRecord)) attempt(() => mergeInto(merged, clone(record)), undefined)
  return merged
}

function sameEntries(a: Row, b: Row): boolean {
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && same(a[key], b[key]))
  )
}

function same(a: unknown, b: unknown): boolean {
  if (Object.is(a, b) || a === b) return true
  if (a instanceof Date && b instanceof Date) return a.getTime() === b.getTime()
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => same(item, b[index]))
  }
  if (a instanceof Map && b instanceof Map) {
    return a.size === b.size && [...a].every(([key, value]) => b.has(key) && same(value, b.get(key)))
  }
  return isRecord(a) && isRecord(b) && sameEntries(a, b)
}

/** Whether two values hold the same, however deep. */
export function equal(a: unknown, b: unknown): boolean {
  return attempt(() => same(a, b), false)
}

export function isElectron(): boolean {
  const host: { type?: string; versions?: Record<string, string | undefined> } = globalThis.process ?? {}
  return (
    host.type === 'renderer' ||
    Boolean(host.versions?.electron) ||
    /electron/i.test(globalThis.navigator?.userAgent ?? '')
  )
}
