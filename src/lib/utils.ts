import type { ComponentPublicInstance } from 'vue'
import { attempt, toNumber, toText } from './coerce'
import { checkForm, type Format } from './formats'
import './globals'

export { attempt, toNumber, toText } from './coerce'
export { checkForm, type Format } from './formats'
export { debounce, doFn, throttle } from './gates'

export type Row = Record<string, unknown>

/** What a failed platform call rejects with. */
interface ErrorRecord {
  errMsg: string
  msg?: string
  data?: unknown
}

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

/** A record that may be taken apart. */
export function isRecord(value: unknown): value is Row {
  return kindOf(value) === 'Object' && !isComponent(value)
}

/** The names of a record's own fields. One named __proto__ is left out: to set it would change the prototype. */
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
      // A blank text reads as zero too.
      return toNumber(value) === 0
    case 'Object':
      return Object.values(Object(value)).every(holdsNothing)
    default:
      return false
  }
}

/**
 * The one emptiness test: absent values, "null" and "undefined", zero, NaN, false, blank text, lists and maps
 * without entries, records that hold only such values. Not deep: only the absent ones.
 */
export function empty(value: unknown, deep = true, missingOnly = false): boolean {
  if (missingOnly) return value === undefined
  if (!deep) return isAbsent(value)
  // A record that contains itself never comes to an end: it isn't empty.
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

/** The name of a value's kind ("Array", '' when absent), or whether it is of the kind named, in any letter case. */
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

/** The JSON text of a value; a text stays as it is, and what has no JSON form gives ''. */
export function stringify(value: unknown): string {
  if (value === null || value === undefined || isComponent(value)) return ''
  if (typeof value === 'string') return value
  const plain = value instanceof Map ? { __isMap: true, data: [...value] } : value
  return attempt(() => JSON.stringify(plain) ?? '', '')
}

/** A working copy of a record, or what a JSON text holds; the fallback when there is nothing to read. */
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

/** A CSS length: each bare number among the parts gets the unit, 0 and everything else stay. */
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

const CHECK_WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]
const CHECK_CHARACTERS = '10X98765432'

/** Whether a resident identity number is well formed and its last character fits the others. */
export function checkCardid(value: unknown): boolean {
  const text = toText(value).toUpperCase()
  if (!checkForm(text, 'card')) return false
  const sum = CHECK_WEIGHTS.reduce((total, weight, index) => total + weight * Number(text[index]), 0)
  return text[17] === CHECK_CHARACTERS[sum % 11]
}

const LEAST_PASSWORD = 6

/** The strength of a password, 1 to 5: one point more for each kind of character in it. */
export function checkPwd(password: unknown): number {
  const text = toText(password)
  if (text.length < LEAST_PASSWORD) return 1
  return 1 + [/\d/, /[a-z]/, /[A-Z]/, /[._-]/].filter((kind) => kind.test(text)).length
}

export function checkSms(code: unknown, length = 6): boolean {
  const text = toText(code)
  return text.length === length && /^\d+$/.test(text)
}

/** Turns a function that reports through callbacks in its options into one that gives a promise. */
export function promisify<T = unknown>(
  fn: (options: Row, ...rest: unknown[]) => unknown,
  successKeys: string | string[] = 'success',
  failKeys: string | string[] = 'fail',
): (options?: object, ...rest: unknown[]) => Promise<T> {
  const callbacks = (keys: string | string[], callback: unknown): Row =>
    Object.fromEntries(
      toText(keys)
        .split(',')
        .map((key) => [key, callback]),
    )
  return (options, ...rest) =>
    new Promise<T>((resolve, reject) => {
      fn({ ...options, ...callbacks(successKeys, resolve), ...callbacks(failKeys, reject) }, ...rest)
    })
}

/** "fontSize" as "font-size". */
export function hump2hyphen(text: unknown): string {
  return toText(text)
    .replace(/([a-z\d])([A-Z])/g, '$1-$2')
    .toLowerCase()
}

export function isElectron(): boolean {
  const host: { type?: string; versions?: Record<string, string | undefined> } = globalThis.process ?? {}
  return (
    host.type === 'renderer' ||
    Boolean(host.versions?.electron) ||
    /electron/i.test(globalThis.navigator?.userAgent ?? '')
  )
}

function afterScheme(text: unknown, scheme: string, formats: Format[]): string | false {
  const address = toText(text)
  if (!address.toLowerCase().startsWith(scheme)) return false
  const rest = address.slice(scheme.length)
  return formats.some((format) => checkForm(rest, format)) && rest
}

/** The address behind "mailto:", or false. */
export function isMailUrl(text: unknown): string | false {
  return afterScheme(text, 'mailto:', ['email'])
}

/** The number behind "tel:", or false. */
export function isTelUrl(text: unknown): string | false {
  return afterScheme(text, 'tel:', ['phone', 'tel'])
}

/** Whether a web address names a page to show, not a file to open. */
export function isWebUrl(text: unknown): boolean {
  const address = toText(text)
  if (!/^https?:/i.test(address)) return false
  if (/\?|\.(?:html?|php|aspx?|jsp)/i.test(address)) return true
  const rest = address.slice(address.lastIndexOf('//') + 2)
  const point = rest.lastIndexOf('.')
  const slash = rest.lastIndexOf('/')
  return point >= 0 && point < rest.length - 1 && (slash < 0 || slash > point)
}

/** Class names for the fields that are set: { on: true, big: 0 } gives "on ". */
export function obj2strClass(classes: unknown): string {
  if (!isRecord(classes)) return ''
  return Object.keys(classes)
    .filter((name) => classes[name])
    .map((name) => `${name} `)
    .join('')
}

/** The text of a style attribute; names may be written in lower camel case. */
export function obj2strStyle(styles: unknown): string {
  if (!isRecord(styles)) return ''
  return Object.keys(styles)
    .map((name) => `${name.startsWith('--') ? name : hump2hyphen(name)}:${toText(styles[name])};`)
    .join('')
}

/** The properties of a style attribute; a ";" within brackets, as in a data address, ends none. */
export function str2objStyle(text: unknown): Record<string, string> {
  const styles: Record<string, string> = {}
  for (const [declaration] of toText(text).matchAll(/(?:\([^)]*\)?|[^;(])+/g)) {
    const colon = declaration.indexOf(':')
    const [name, value] = [declaration.slice(0, colon).trim(), declaration.slice(colon + 1).trim()]
    if (colon > 0 && name && value) styles[name] = value
  }
  return styles
}

/** What a failed call rejects with; empty parts are left out. */
export function retMsg(message?: unknown, data?: unknown, kind = 'fail'): ErrorRecord {
  const record: ErrorRecord = { errMsg: empty(kind) ? 'fail' : kind }
  if (!empty(message)) record.msg = toText(message)
  if (!empty(data)) record.data = data
  return record
}

/** The names of a function's parameters, as far as its source still tells them. */
export function retFnParameter(fn: unknown): string[] | undefined {
  if (typeof fn !== 'function') return isRecord(fn) ? [] : undefined
  const source = toText(fn).replace(/\/\*[\s\S]*?\*\/|\/\/.*|(['"`])(?:\\.|(?!\1)[^\\])*\1/g, '')
  const bare = /^(?:async\s+)?([\w$]+)\s*=>/.exec(source)
  if (bare) return [bare[1]]
  const parameters = ['']
  let depth = 0
  for (const character of source.slice(source.indexOf('('))) {
    if ('([{'.includes(character)) depth++
    else if (')]}'.includes(character)) depth--
    else if (depth === 1 && character === ',') parameters.push('')
    else if (depth === 1) parameters[parameters.length - 1] += character
    if (depth === 0) break
  }
  return parameters.map((parameter) => parameter.split('=')[0].replace('...', '').trim()).filter(Boolean)
}
