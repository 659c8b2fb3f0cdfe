import { toText } from './utils'

const DIGITS = '零一二三四五六七八九'
const PLACES = ['仟', '百', '十', '']

/** Converts up to four digits. Of consecutive zeros, only one is read. */
function readGroup(group: string): string {
  const digits = group.padStart(4, '0')
  const words = [...digits].map((digit, at) => (digit === '0' ? '' : DIGITS[Number(digit)] + PLACES[at]))
  if (group.length > 2 && /0[1-9]$/.test(digits)) words[2] = '零'
  return words.join('')
}

function readInteger(digits: string): string {
  let text = ''
  for (let group = 0, rest = digits; rest; group++, rest = rest.slice(0, -4)) {
    const four = rest.slice(-4)
    const myriad = Number(four) ? '萬' : ''
    const unit = group % 2 ? myriad : '億'
    text = readGroup(four) + (group ? unit : '') + text
  }
  // One says 十二, not 一十二.
  return text === '一十' || (text.length === 3 && text.startsWith('一')) ? text.slice(1) : text
}

/** Converts a number to Chinese numerals; '' for 0 and for anything that isn't a plain number. */
export function toChinese(value: unknown): string {
  const [, integer, decimals] = /^0*(\d*)(?:\.(\d*))?$/.exec(toText(value)) ?? []
  if (integer === undefined) return ''
  const tail = decimals && `点${[...decimals].map((digit) => DIGITS[Number(digit)]).join('')}`
  return readInteger(integer) + (tail ?? '')
}
