import { toNumber, toText } from '@/lib/utils'

export interface Limits {
  min: string | number
  /** The maximum; empty if there is no limit. */
  max: string | number
  decimal: boolean
  decimalLength: number
}

export function highest({ max }: Pick<Limits, 'max'>): number {
  return toText(max).trim() ? toNumber(max) : Number.MAX_SAFE_INTEGER
}

/** Adds a step, and rounds the result: 0.1 + 0.2 is slightly more than 0.3. */
export function sum(value: number, step: number): number {
  return Number((value + step).toFixed(10))
}

/** Parses a number without applying the limits. */
export function read(value: string | number, { decimal, decimalLength }: Limits): number {
  const digits = toText(value).replace(/[^\d.-]/g, '')
  const number = parseFloat(decimal ? digits : digits.split('.')[0]) || 0
  return decimal ? Number(number.toFixed(decimalLength)) : number
}

export function clamp(value: number, limits: Limits): number {
  return Math.max(toNumber(limits.min), Math.min(value, highest(limits)))
}

/** Which limit a number exceeds. A `max` of 0 limits the value, but isn't reported. */
export function boundOf(value: number, limits: Limits): 'min' | 'max' | undefined {
  if (value < toNumber(limits.min)) return 'min'
  return toNumber(limits.max) && value > highest(limits) ? 'max' : undefined
}

/** The maximum length of the field, in characters. */
export function lengthOf(limits: Limits): number {
  const longest = Math.max(String(highest(limits)).length, String(toNumber(limits.min)).length)
  return longest + (limits.decimal ? limits.decimalLength + 1 : 0)
}
