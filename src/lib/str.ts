import { anyOf, encodeReg, split } from './text'
import { attempt, toNumber, toText } from './utils'

export { parse, type ContactText } from './contact-text'
export { toChinese } from './numerals'
export { cut, encodeReg, hash, split, trim, uuid, type TrimMode } from './text'

/**
 * Replaces all occurrences of a text, of several texts, or of a pattern. "$" has no special meaning in the replacement.
 */
export function replaceAll(text: unknown, search: string | string[] | RegExp, replacement = ''): string {
  const whole = toText(text)
  if (search instanceof RegExp) {
    return whole.replace(
      new RegExp(search.source, search.flags.replace(/[gy]/g, '') + 'g'),
      () => replacement,
    )
  }
  const parts = (Array.isArray(search) ? search : [search]).filter((part) => toText(part))
  return parts.length ? whole.replace(new RegExp(anyOf(parts), 'g'), () => toText(replacement)) : whole
}

/** Splits a signed number into sign and size. The size is NaN if the value isn't a number. */
export function offset(value: unknown): [sign: '+' | '-', size: number] {
  const [, sign, size] = /^([+-]?)(\d+\.?\d*|\.\d+)$/.exec(toText(value).trim()) ?? []
  return [sign === '-' ? '-' : '+', toNumber(size)]
}

/** The number at the beginning of a value such as "6px"; 0 if there is none. */
export function getNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0
  return Number(/-?(?:\d+\.?\d*|\.\d+)/.exec(toText(value))?.[0] ?? 0)
}

/** Splits the text into pieces of this many characters. */
export function splitLen(text: unknown, size: number): string[] {
  const characters = [...toText(text)]
  const step = Math.max(1, Math.floor(toNumber(size)) || 1)
  const pieces: string[] = []
  for (let at = 0; at < characters.length; at += step) pieces.push(characters.slice(at, at + step).join(''))
  return pieces
}

/** Compares two versions such as "v2.10.1": 1 if the first is newer, -1 if older, 0 if equal. */
export function compareVersion(a: unknown, b: unknown): 1 | -1 | 0 {
  const [first, second] = [a, b].map((version) =>
    toText(version)
      .replace(/[^\d.]/, '')
      .split('.')
      .map((piece) => parseInt(piece) || 0),
  )
  for (let at = 0; at < Math.max(first.length, second.length); at++) {
    const difference = (first[at] ?? 0) - (second[at] ?? 0)
    if (difference) return difference > 0 ? 1 : -1
  }
  return 0
}

// Phrases must come before the words that they contain, or the rest of the phrase would remain.
const BLOCKED_WORDS = [
  '干你妈',
  '操你妈',
  '他妈的',
  '轮奸',
  '老二',
  '鸡巴',
  '做爱',
  '约炮',
  '迷药',
  '伟哥',
  '操',
  '骚',
  '婊',
  '死',
  'tmd',
  '@',
]

/** Everyday words that contain a blocked character, such as playground, gymnastics, to operate, to learn by rote. */
const HARMLESS = '[体早晨间播健做出会情节]操|操[场作心练行办控纵守劳持]|死[记角机板亡海结锁]|生死'

/** Replaces every blocked word, in any letter case. */
export function filter(text: unknown, words: string | string[] = '', replacement = ''): string {
  const by = toText(replacement)
  const rest = split(words)
    .filter(Boolean)
    .reduce((rest, word) => rest.replace(new RegExp(encodeReg(word), 'gi'), () => by), toText(text))
  return BLOCKED_WORDS.reduce(
    (rest, word) => rest.replace(new RegExp(`(${HARMLESS})|${word}`, 'gi'), (_, kept?: string) => kept ?? by),
    rest,
  )
}

/** Counts how often each item occurs in a text, or by default each of its characters. */
export function getCounts(text: unknown, items?: string | string[]): Record<string, number> {
  const whole = toText(text)
  const wanted = items === undefined ? [...whole] : split(items, ' ')
  return Object.fromEntries(
    [...new Set(wanted.map(toText))].filter(Boolean).map((item) => [item, whole.split(item).length - 1]),
  )
}

/** The parts of each line between the first start mark and the last end mark; false if an argument is missing. */
export function getInnerStr(text: unknown, start: unknown, end: unknown): string[] | null | false {
  if (!toText(text) || !toText(start) || !toText(end)) return false
  return toText(text).match(new RegExp(`${encodeReg(start)}.+${encodeReg(end)}`, 'gi'))
}

/** The text after the first occurrence of `part`, limited to `length` characters. */
export function indexOfStr(text: unknown, part: unknown, length = 0): string {
  if (typeof text !== 'string' || typeof part !== 'string' || !part) return ''
  const at = text.indexOf(part)
  if (at < 0) return ''
  const start = at + part.length
  return text.slice(start, toNumber(length) > 0 ? start + length : undefined)
}

export function insert(text: unknown, index: number, part: unknown): string {
  const whole = toText(text)
  const at = toNumber(index)
  return whole.slice(0, at) + toText(part) + whole.slice(at)
}

export function length(value: unknown): number {
  return [...toText(value)].length
}

type Kept = [start: number | string, end: number | string]

const MASKS: Record<string, Kept> = {
  phone: [3, 4],
  idcard: [3, 4],
  card: [6, 4],
  email: [1, '@'],
  name: [1, 0],
}

/**
 * Hides the middle of a text. `start` and `end` are the number of characters that stay visible, or a text up to which
 * they do. `start` can also name a preset.
 */
export function mask(
  value: unknown,
  start: number | string = 1,
  end: number | string = 0,
  star = '*',
): string {
  const text = toText(value)
  const characters = [...text]
  const place = (at: number) => [...text.slice(0, at)].length
  const [from, to]: Kept = Object.hasOwn(MASKS, toText(start)) ? MASKS[toText(start)] : [start, end]

  let first = Math.max(0, toNumber(from) || 0)
  if (typeof from === 'string') first = text.includes(from) ? place(text.indexOf(from)) + 1 : 1
  let last = Math.max(0, toNumber(to) || 0)
  if (typeof to === 'string') last = text.includes(to) ? characters.length - place(text.lastIndexOf(to)) : 0

  if (first + last >= characters.length) return text
  const hidden = characters.length - first - last
  return [
    ...characters.slice(0, first),
    ...Array(hidden).fill(toText(star)),
    ...characters.slice(first + hidden),
  ].join('')
}

/** The first phone number in a text, ignoring blanks. */
export function mobile(text: unknown): string {
  const digits = toText(text).replace(/\s/g, '')
  return /1\d{10}|(?:\d{3,4})?\d{7,8}|\d{3,4}-\d{7,8}/.exec(digits)?.[0] ?? ''
}

/** Formats an amount with two decimals and grouped digits. */
export function money(value: unknown, group = 3, separator = ','): string {
  const amount = toNumber(value)
  if (!Number.isFinite(amount) || !value) return '0.00'
  const [whole, decimals = '00'] = amount.toFixed(2).split('.')
  const size = Math.floor(toNumber(group))
  const grouped =
    size > 0 ? whole.replace(new RegExp(`\\B(?=(?:\\d{${size}})+$)`, 'g'), () => toText(separator)) : whole
  return `${grouped}.${decimals}`
}

/** Pads a value on the left. If it is too long, only its last characters are kept. */
export function padLeft(value: unknown, width = 2, fill: unknown = '0'): string {
  const padding = attempt(() => toText(fill).repeat(toNumber(width)), '')
  return padding && (padding + toText(value)).slice(-padding.length)
}

/** The similarity of two texts in percent, based on the characters that they share. */
export function similar(a: unknown, b: unknown): number {
  const [first, second] = [a, b].map((text) => {
    const characters = Array.isArray(text)
      ? text.map(toText)
      : [...toText(text).toUpperCase().replace('_', '')]
    return characters.sort()
  })
  let matches = 0
  for (let i = 0, j = 0; i < first.length && j < second.length;) {
    const [left, right] = [first[i], second[j]]
    if (left === right) matches++
    if (left <= right) i++
    if (left >= right) j++
  }
  const total = first.length + second.length
  return total && (matches / total) * 200
}

const cases: Record<number, (text: string) => string> = {
  1: (text) => text.replace(/\w+/g, (word) => word[0].toUpperCase() + word.slice(1).toLowerCase()),
  2: (text) => text.replace(/\w+/g, (word) => word[0].toLowerCase() + word.slice(1).toUpperCase()),
  3: (text) =>
    text.replace(/[^]/g, (letter) => (/[a-z]/.test(letter) ? letter.toUpperCase() : letter.toLowerCase())),
  4: (text) => text.toUpperCase(),
  5: (text) => text.toLowerCase(),
}

/** Changes the case: 1 "Word", 2 "wORD", 3 swaps the case of each letter, 4 "WORD", 5 "word". */
export function toCase(text: unknown, mode = 4): string {
  return Object.hasOwn(cases, toText(mode)) ? cases[mode](toText(text)) : toText(text)
}
