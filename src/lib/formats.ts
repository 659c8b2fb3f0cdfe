import { toText } from './coerce'

const DAY = '(?:0?[1-9]|[12]\\d|3[01])'
const MONTH = '(?:0?[1-9]|1[0-2])'
const TIME = '(?:(?:[01]?\\d|2[0-3]):[0-5]\\d(?::[0-5]\\d)?|24:00(?::00)?)'
const PROVINCES = '京津沪渝冀豫云辽黑湘皖鲁新苏浙赣鄂桂甘晋蒙陕吉闽贵粤青藏川宁琼使领'

const formats = {
  phone: /^1[3-9]\d{9}$/,
  // A landline number, with or without area code and extension, or a 400 or 800 service number.
  tel: /^(?:(?:0\d{2,3}-?)?[1-9]\d{6,7}(?:-\d{1,6})?|[48]00-?\d{3}-?\d{4})$/,
  email: /^[\w.%+-]+@[a-z\d-]+(?:\.[a-z\d-]+)+$/i,
  card: /^[1-9]\d{5}(?:18|19|20)\d{2}(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])\d{3}[\dx]$/i,
  // Licence plates. Those of electric cars have an extra character, with a D or F at the start or end.
  carno: new RegExp(
    `^[${PROVINCES}][A-Z](?:[A-Z\\d]{4}[A-Z\\d挂学警港澳使领]|[DF][A-Z\\d]{5}|\\d{5}[DF])$`,
    'i',
  ),
  qq: /^[1-9]\d{4,10}$/,
  postal: /^\d{6}$/,
  chinese: /^\p{Script=Han}+$/u,
  date: new RegExp(`^\\d{4}(?:[-/]${MONTH}(?:[-/]${DAY}(?: +${TIME})?)?)?$`),
  date0: new RegExp(`^\\d{4}-${MONTH}-${DAY}$`),
  date1: new RegExp(`^\\d{4}/${MONTH}/${DAY}$`),
  date2: /^\d{4}$/,
  date3: new RegExp(`^\\d{4}[-/]${MONTH}$`),
  datetime: new RegExp(`^${TIME}$`),
}

export type Format = keyof typeof formats

export function isFormat(name: unknown): name is Format {
  return Object.hasOwn(formats, toText(name))
}

/** Whether a value matches the format with this name. Unknown names match nothing. */
export function checkForm(value: unknown, format: Format): boolean {
  return isFormat(format) && formats[format].test(toText(value))
}

/** Cleans a mobile number as people copy it, such as "+86 138-0000-1000". Other texts are returned unchanged. */
export function plainMobile(text: string): string {
  const number = text.replace(/[\s()\p{Pd}\p{Cf}]/gu, '').replace(/^(?:\+|00)?86(?=1)/, '')
  return checkForm(number, 'phone') ? number : text
}
