import { toText } from './utils'

const CAPITALS = '零壹贰叁肆伍陆柒捌玖'
const CAPITAL_PLACES = ['元', '拾', '佰', '仟', '万', '拾', '佰', '仟', '亿', '拾']

/** Replacements that shorten an amount in words, applied in this order. */
const SHORTER: [RegExp, string][] = [
  [/零亿/, '亿'],
  // There is nothing between 亿 and 万, so drop the 万, but keep the zero for the digits that follow.
  [/亿零+万/, '亿零'],
  [/零+/g, '零'],
  [/零万/, '万'],
  [/零元/, '元'],
  [/零角/, ''],
  [/零分/, ''],
  [/元$/, '元整'],
]

/** An amount in formal Chinese numerals, as on a receipt; '' for anything else, or more than ten integer digits. */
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
