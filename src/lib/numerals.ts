import { toText } from './utils'

const DIGITS = '零一二三四五六七八九'
const PLACES = ['仟', '百', '十', '']

/** Up to four digits; of their zeros only one between hundreds and units is read. */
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

/** A number in Chinese numerals; '' for 0 and for what is no plain number. */
export function toChinese(value: unknown): string {
  const [, integer, decimals] = /^0*(\d*)(?:\.(\d*))?$/.exec(toText(value)) ?? []
  if (integer === undefined) return ''
  const tail = decimals && `点${[...decimals].map((digit) => DIGITS[Number(digit)]).join('')}`
  return readInteger(integer) + (tail ?? '')
}

const CAPITALS = '零壹贰叁肆伍陆柒捌玖'
const CAPITAL_PLACES = ['元', '拾', '佰', '仟', '万', '拾', '佰', '仟', '亿', '拾']

/** How a row of capital words is shortened, in this order. */
const SHORTER: [RegExp, string][] = [
  [/零亿/, '亿'],
  // Nothing stands between 亿 and 万: the 万 goes, and the zero stays for what follows.
  [/亿零+万/, '亿零'],
  [/零+/g, '零'],
  [/零万/, '万'],
  [/零元/, '元'],
  [/零角/, ''],
  [/零分/, ''],
  [/元$/, '元整'],
]

/** An amount in capital words, as on a receipt; '' for what is no amount or has more than ten integer digits. */
export function toMoney(amount: unknown): string {
  const text = toText(amount).replace(/[,\s￥]/g, '')
  const [, integer, decimals = ''] = /^[+-]?(\d*)(?:\.(\d*))?$/.exec(text) ?? []
  if (integer === undefined || integer.length > 10 || !/\d/.test(text)) return ''
  const yuan = [...integer].map((digit, at) => {
    const place = CAPITAL_PLACES[integer.length - 1 - at]
    return CAPITALS[Number(digit)] + (digit === '0' && '拾佰仟'.includes(place) ? '' : place)
  })
  const cents = [...decimals.slice(0, 2)].map((digit, at) => CAPITALS[Number(digit)] + '角分'[at])
  return SHORTER.reduce((words, [long, short]) => words.replace(long, short), [...yuan, ...cents].join(''))
}
