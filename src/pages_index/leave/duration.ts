/**
 * Durations of leaves. A code has up to three whole numbers, joined by dots, and a letter: "3.5d" is 3 days and 5
 * hours, "2.30h" is 2 hours and 30 minutes. It is never a decimal number. For the part that doesn't count, the code has
 * no letter; the unit is that of the whole duration.
 */
import { format } from '@/lib/time'
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'

const DAYS = { seconds: [86_400, 3600, 60], words: ['天', '时', '分'] }
const HOURS = { seconds: [3600, 60, 1], words: ['时', '分'] }
const NUMBER_PART = /^\d{1,3}(\.\d{1,2}){0,2}$/

function unitsOf(code: unknown) {
  if (toText(code).endsWith('d')) return DAYS
  return toText(code).endsWith('h') ? HOURS : undefined
}

export const numberPart = (code: unknown): string => toText(code).replace(/[dh]/g, '')

const partsOf = (code: unknown) => numberPart(code).split('.')

function spell(value: unknown, words: string[]): string {
  return partsOf(value)
    .slice(0, words.length)
    .map((part, place) => (place && empty(part) ? '' : part + words[place]))
    .join('')
}

/** The texts for a duration and for the part that doesn't count; empty if the code has no unit. */
export function getDuration(code?: Loose, uncounted?: Loose): string[] {
  const words = unitsOf(code)?.words
  return words ? [spell(code, words), empty(uncounted) ? '' : spell(uncounted, words)] : []
}

/** Converts `value` to seconds, in the unit of `code`. */
export function getDurationtime(code?: Loose, value?: Loose): number {
  const parts = partsOf(value)
  const seconds = unitsOf(code)?.seconds ?? []
  return seconds.reduce((sum, unit, place) => sum + unit * (Number(parts[place]) || 0), 0)
}

/** Shortens a text by removing parts that are 0: "0天5时" becomes "5时". */
export function getTimetxt(text = ''): string {
  return text
    .replace(/([天时])0分/, '$1')
    .replace('天0时', '天')
    .replace(/^0天/, '')
}

/** Formats seconds as days, hours and minutes. Also for negative values, which are overdue. */
export const lengthText = (seconds: number): string =>
  getTimetxt(format(Math.abs(seconds), 'd天h时m分', true))

/** The positions of the wheels for a code. A third number is kept, so that an unchanged duration stays the same. */
export const positionsOf = (code?: Loose): number[] => (empty(code) ? [0, 0] : partsOf(code).map(Number))

const isSet = (positions: number[]): boolean => positions.some((position) => position !== 0)

const isWellFormed = (positions: number[]): boolean => NUMBER_PART.test(positions.join('.'))

export const durationCode = (positions: number[], unitday: boolean): string =>
  positions.join('.') + (unitday ? 'd' : 'h')

/** The code of the part that doesn't count; empty if both wheels are at 0. */
export const uncountedCode = (positions: number[]): string => (isSet(positions) ? positions.join('.') : '')

export const uncountedFault = (positions: number[]): string | undefined =>
  isWellFormed(positions) ? undefined : '不计时长格式不对,请核对规则'

/** A length in a form, by the positions of its wheels. The numbers mean nothing without the unit, so it is one field. */
export interface Length {
  /** Whether the wheels are for days and hours, rather than for hours and minutes. */
  unitday: boolean
  duration: number[]
  /** The part that doesn't count. */
  durationno: number[]
}

export const lengthOf = (code?: Loose, uncounted?: Loose): Length => ({
  unitday: !toText(code).endsWith('h'),
  duration: positionsOf(code),
  durationno: positionsOf(uncounted),
})

export function textOfLength({ unitday, duration, durationno }: Length): string {
  const [whole, uncounted] = getDuration(durationCode(duration, unitday), uncountedCode(durationno))
  return getTimetxt(whole) + (uncounted && `，不计时长${getTimetxt(uncounted)}`)
}

/** Why this isn't a valid length for a leave ("请假") or an extension ("续假"); undefined if it is. */
export function lengthFault({ duration, durationno }: Length, kind: '请假' | '续假'): string | undefined {
  if (!isSet(duration)) return `未设置${kind}时长`
  return isWellFormed(duration) ? uncountedFault(durationno) : `${kind}时长格式不对,请核对规则`
}
