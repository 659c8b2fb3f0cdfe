import { checkCardid } from '@/lib/checks'
import { checkForm, toNumber, toText, type Format, type Row } from '@/lib/utils'

/** A validation rule. Except for `required`, empty fields always pass. */
export interface FormRule {
  required?: boolean
  /** The number of characters, or of entries if the value is a list. */
  minLength?: number
  maxLength?: number
  pattern?: RegExp
  /** A format of `$fn.form`. "idcard" also checks the check digit, and "number" also converts the value. */
  format?: Format | 'idcard' | 'number'
  /** A function that checks the value. It also gets the values of the whole form. */
  test?: (value: unknown, values: Row) => boolean
  /** The message. "{minLength}" and "{maxLength}" are replaced by the limits. */
  errorMessage: string
}

export const required = (errorMessage: string): FormRule[] => [{ required: true, errorMessage }]

export interface Fault {
  errorMessage: string
}

/** Whether a value is missing. 0 counts as a value, a blank text doesn't. */
export function isMissing(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0
  return value === undefined || value === null || (typeof value === 'string' && !value.trim())
}

function lengthOf(value: unknown): number {
  return Array.isArray(value) ? value.length : [...toText(value)].length
}

function fitsFormat(value: unknown, format: FormRule['format']): boolean {
  if (!format) return true
  if (format === 'idcard') return checkCardid(value)
  return format === 'number' ? !isNaN(toNumber(value)) : checkForm(value, format)
}

function fits(value: unknown, rule: FormRule, values: Row): boolean {
  const { minLength = 0, maxLength = Infinity, pattern, format, test } = rule
  const length = lengthOf(value)
  return (
    length >= minLength &&
    length <= maxLength &&
    (!pattern || toText(value).search(pattern) >= 0) &&
    fitsFormat(value, format) &&
    (!test || test(value, values))
  )
}

function messageOf({ errorMessage, ...rule }: FormRule): string {
  return errorMessage.replace(/\{(minLength|maxLength)\}/g, (_, limit: 'minLength' | 'maxLength') =>
    toText(rule[limit]),
  )
}

/** The message of the first rule that fails; null if there is none. */
export function faultOf(value: unknown, rules: FormRule[], values: Row = {}): Fault | null {
  const broken = isMissing(value)
    ? rules.find(({ required }) => required)
    : rules.find((rule) => !fits(value, rule, values))
  return broken ? { errorMessage: messageOf(broken) } : null
}

/** The value as it is submitted: a number if the rules ask for one. */
export function converted(value: unknown, rules: FormRule[]): unknown {
  const wantsNumber = rules.some(({ format }) => format === 'number')
  return wantsNumber && !isMissing(value) && fitsFormat(value, 'number') ? toNumber(value) : value
}
