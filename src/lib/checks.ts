import { toText } from './coerce'
import { checkForm, type Format } from './formats'

const CHECK_WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]
const CHECK_CHARACTERS = '10X98765432'

/** Whether a Chinese ID number is well formed and its check digit is right. */
export function checkCardid(value: unknown): boolean {
  const text = toText(value).toUpperCase()
  if (!checkForm(text, 'card')) return false
  const sum = CHECK_WEIGHTS.reduce((total, weight, index) => total + weight * Number(text[index]), 0)
  return text[17] === CHECK_CHARACTERS[sum % 11]
}

const LEAST_PASSWORD = 6

/** A password's strength from 1 to 5: it grows with each kind of character used. */
export function checkPwd(password: unknown): number {
  const text = toText(password)
  if (text.length < LEAST_PASSWORD) return 1
  return 1 + [/\d/, /[a-z]/, /[A-Z]/, /[._-]/].filter((kind) => kind.test(text)).length
}

export function checkSms(code: unknown, length = 6): boolean {
  const text = toText(code)
  return text.length === length && /^\d+$/.test(text)
}

function afterScheme(text: unknown, scheme: string, formats: Format[]): string | false {
  const address = toText(text)
  if (!address.toLowerCase().startsWith(scheme)) return false
  const rest = address.slice(scheme.length)
  return formats.some((format) => checkForm(rest, format)) && rest
}

/** The address in a "mailto:" link, otherwise false. */
export function isMailUrl(text: unknown): string | false {
  return afterScheme(text, 'mailto:', ['email'])
}

/** The number in a "tel:" link, otherwise false. */
export function isTelUrl(text: unknown): string | false {
  return afterScheme(text, 'tel:', ['phone', 'tel'])
}

/** Whether a web address leads to a page rather than to a file. */
export function isWebUrl(text: unknown): boolean {
  const address = toText(text)
  if (!/^https?:/i.test(address)) return false
  if (/\?|\.(?:html?|php|aspx?|jsp)/i.test(address)) return true
  const rest = address.slice(address.lastIndexOf('//') + 2)
  const point = rest.lastIndexOf('.')
  const slash = rest.lastIndexOf('/')
  return point >= 0 && point < rest.length - 1 && (slash < 0 || slash > point)
}
