/** Arithmetic on the decimal digits of its operands, so that 0.1 + 0.2 is 0.3. Non-numbers count as 0. */

export type Operand = number | string

/** A decimal number: `digits` ÷ 10^`places`. */
interface Decimal {
  digits: bigint
  /**
   * Never negative once `toDecimal` returns; `tenTo` would throw on a negative power.
   */
  places: number
}

const NOTATION = /^([+-]?)(\d*)\.?(\d*)(?:e([+-]?\d{1,3}))?$/i

const tenTo = (power: number) => 10n ** BigInt(power)

function toDecimal(operand: Operand): Decimal {
  // Both tests are needed: `Number` rejects ".", which the pattern would match, and the pattern
  // rejects "0x10", which therefore counts as 0.
  const parts = Number.isFinite(Number(operand)) && NOTATION.exec(String(operand).trim())
  if (!parts) return { digits: 0n, places: 0 }
  const [, sign, whole, fraction, exponent = '0'] = parts
  const digits = BigInt(`${sign}0${whole}${fraction}`)
  // 1.5e-3 has the digits 15 and 1 + 3 = 4 places. 1.5e3 has 1 - 3 = -2, so its digits become 1500
  // with 0 places.
  const places = fraction.length - Number(exponent)
  return places < 0 ? { digits: digits * tenTo(-places), places: 0 } : { digits, places }
}

/**
 * Parsing the text rounds just once, whereas converting the digits and then dividing could round
 * twice.
 */
const toNumber = (digits: bigint, places: number) => Number(`${digits}e-${places}`)

/** Converts both numbers to the same number of decimal places. */
function align(a: Operand, b: Operand): [a: bigint, b: bigint, places: number] {
  const [x, y] = [toDecimal(a), toDecimal(b)]
  const places = Math.max(x.places, y.places)
  return [x.digits * tenTo(places - x.places), y.digits * tenTo(places - y.places), places]
}

export function accAdd(a: Operand, b: Operand): number {
  const [x, y, places] = align(a, b)
  return toNumber(x + y, places)
}

export function accSub(a: Operand, b: Operand): number {
  const [x, y, places] = align(a, b)
  return toNumber(x - y, places)
}

export function accMul(a: Operand, b: Operand): number {
  const [x, y] = [toDecimal(a), toDecimal(b)]
  return toNumber(x.digits * y.digits, x.places + y.places)
}

export function accDiv(a: Operand, b: Operand): number {
  const [x, y] = align(a, b)
  // The common scale cancels out: 0.9 ÷ 3 becomes 9 ÷ 30. Dividing as numbers keeps the fraction,
  // and a zero divisor gives an infinity or NaN where bigints would throw.
  return Number(x) / Number(y)
}

export function accSum(...values: Operand[]): number {
  return values.reduce<number>((sum, value) => accAdd(sum, value), 0)
}

/** Like `toFixed`, but always rounds a half up: 15.075 gives "15.08". */
export function accFixed(value: Operand, places: number): string {
  // `accMul` makes 1.005 × 100 exactly 100.5, which rounds to 101. Negative halves also go up:
  // -1.5 becomes -1.
  const scaled = Math.round(accMul(value, 10 ** places))
  return (scaled / 10 ** places).toFixed(places)
}
