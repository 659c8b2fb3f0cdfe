// Text helpers needed by the first screen. `str.ts` exports all of them.
import { stringify, toNumber, toText } from './utils'

/** Escapes the special characters of regular expressions. */
export function encodeReg(text: unknown): string {
  return toText(text).replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}

/** A regular expression's source that matches any of the texts. */
export const anyOf = (parts: unknown[]) => parts.map(encodeReg).join('|')

/** Splits a text. A list is returned as it is. */
export function split<T>(list: readonly T[]): T[]
export function split(text: unknown, separator?: string): string[]
export function split(text: unknown, separator = ','): unknown[] {
  if (Array.isArray(text)) return text
  const whole = toText(text)
  if (!whole) return []
  return separator === '' ? [...whole] : whole.split(toText(separator))
}

export type TrimMode = 'both' | 'left' | 'start' | 'right' | 'end' | 'all'

/** Trims every line of a text, by default of white space, otherwise of the given characters. */
export function trim(text: unknown, mode: TrimMode = 'both', characters: string | string[] = ''): string {
  const listed = split(characters).filter(Boolean)
  const run = listed.length ? `(?:${anyOf(listed)})+` : '\\s+'
  let trimmed = toText(text)
  if (mode === 'all') return trimmed.replace(new RegExp(run, 'g'), '')
  if (mode !== 'left' && mode !== 'start') trimmed = trimEnds(trimmed, listed.length ? run : '')
  if (mode !== 'right' && mode !== 'end') trimmed = trimmed.replace(new RegExp(`(^|\\n)${run}`, 'g'), '$1')
  return trimmed
}

function trimEnds(text: string, run: string): string {
  // Match each run together with the next character: looking for a run at the end would take quadratic time.
  const runs = new RegExp(`${run || '[^\\S\\r\\n]+'}(.)?`, 'g')
  const trimmed = text.replace(runs, (whole, next) => (next === undefined ? '' : whole))
  return run ? trimmed : trimmed.trimEnd()
}

/** Shortens a text to `length` characters. The suffix is only added if something was cut off. */
export function cut(text: unknown, length: number, suffix = ''): string {
  const characters = [...toText(text)]
  const kept = Math.max(0, toNumber(length) || 0)
  return characters.length > kept ? characters.slice(0, kept).join('') + toText(suffix) : characters.join('')
}

/** Creates a random UUID. `crypto.randomUUID` isn't available without HTTPS. */
export function uuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6] & 0x0f) | 0x40
  bytes[8] = (bytes[8] & 0x3f) | 0x80
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/** A 32-bit hash of the content, the same in every run. */
export function hash(value: unknown): number {
  const text = stringify(value ?? 'null')
  let sum = 0
  for (let at = 0; at < text.length; at++) sum = (Math.imul(sum, 31) + text.charCodeAt(at)) | 0
  return sum
}
