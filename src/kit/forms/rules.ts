import { checkForm, checkCardid, toNumber, toText, type Format, type Row } from '@/lib/utils'

/** What a field must be like. All rules but `required` let an empty field pass. */
export interface FormRule {
  required?: boolean
  /** Of a text its characters, of a list its entries. */
  minLength?: number
  maxLength?: number
  pattern?: RegExp
  /** One of `$fn.form`; "idcard" also counts the check digit; "number" turns the value into one. */
  format?: Format | 'idcard' | 'number'
  /** Whatever else; it also gets the values of the whole form. */
  test?: (value: unknown, values: Row) => boolean
  /** "{minLength}" and "{maxLength}" stand for the limits. */
  errorMessage: string
}

export const required = (errorMessage: string): FormRule[] => [{ required: true, errorMessage }]

export interface Fault {
  errorMessage: string
}

/** Zero is an answer, blanks are none. */
function isMissing(value: unknown): boolean {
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

/** The first rule that a value breaks, or null. */
export function faultOf(value: unknown, rules: FormRule[], values: Row = {}): Fault | null {
  const broken = isMissing(value)
    ? rules.find(({ required }) => required)
    : rules.find((rule) => !fits(value, rule, values))
  return broken ? { errorMessage: messageOf(broken) } : null
}

/** The value as the rules want it submitted. */
export function converted(value: unknown, rules: FormRule[]): unknown {
  const wantsNumber = rules.some(({ format }) => format === 'number')
  return wantsNumber && !isMissing(value) && fitsFormat(value, 'number') ? toNumber(value) : value
}
