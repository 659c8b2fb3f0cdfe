/** Channels are 0 to 255. Alpha is 0 to 1, or absent. */
export interface Color {
  r: number
  g: number
  b: number
  a?: number
}

/** Hue 0 to 360, saturation and brightness 0 to 100. */
interface Hsb {
  h: number
  s: number
  b: number
}

export const oneDecimal = (value: number) => Math.round(value * 10) / 10
/**
 * NaN fails `isInteger`, so this also refuses a channel that couldn't be parsed.
 */
const isChannel = (value: number) => Number.isInteger(value) && value >= 0 && value <= 255

export const isColor = ({ r, g, b, a = 1 }: Color) => [r, g, b].every(isChannel) && a >= 0 && a <= 1

export const isSame = (one: Color, other: Color) =>
  one.r === other.r && one.g === other.g && one.b === other.b && (one.a ?? 1) === (other.a ?? 1)

function readHex(text: string): Color | undefined {
  const [, digits] = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(text) ?? []
  if (!digits) return undefined
  // Doubles each digit, so f0a becomes ff00aa.
  const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  const [r, g, b] = [0, 2, 4].map((at) => Number.parseInt(long.slice(at, at + 2), 16))
  // A start colour is always opaque, so its alpha digits are ignored.
  return { r, g, b, a: 1 }
}

function readRgb(text: string): Color | undefined {
  const [, alpha, list] = /^rgb(a?)\((.*).$/i.exec(text) ?? []
  if (list === undefined) return undefined
  const parts = list.split(',')
  const [r, g, b] = parts.map((part) => Number.parseInt(part, 10))
  if (![r, g, b].every(isChannel)) return undefined
  // NaN when there is no fourth part. Comparisons with NaN are false, so the result then has no
  // alpha, just as when the alpha is out of range.
  const a = Number.parseFloat(parts[3])
  return alpha && a >= 0 && a <= 1 ? { r, g, b, a } : { r, g, b }
}

/** Parses "#f0a", "#ff00aa" or "rgba(255,0,170,0.5)"; undefined for anything else. */
export const readColor = (text: string) => readHex(text.trim()) ?? readRgb(text.trim())

/** Parses a typed colour: "#ff00aa", or with alpha "#ff00aa80". */
export function readTypedHex(text: string): Color | undefined {
  if (!/^#(?:[\da-f]{2}){3,4}$/i.test(text)) return undefined
  // Six digits give three pairs, so alpha falls back to 255, which is opaque.
  const [r, g, b, alpha = 255] = (text.match(/[\da-f]{2}/gi) ?? []).map((pair) => Number.parseInt(pair, 16))
  return { r, g, b, a: oneDecimal(alpha / 255) }
}

export function toHex({ r, g, b, a = 1 }: Color): string {
  // 0.5 becomes 127.5, rounded to 128 or 80 in hex, which `readTypedHex` turns back into 0.5. An
  // opaque colour gets six digits.
  const alpha = Math.round(a * 255)
  const channels = alpha === 255 ? [r, g, b] : [r, g, b, alpha]
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
}

export const toText = ({ r, g, b, a }: Color) =>
  a === undefined ? `rgb(${r},${g},${b})` : `rgba(${r},${g},${b},${a})`

/**
 * The hue in sixths of a circle, from -1 to 5. `difference` must not be 0, so `toHsb` calls this
 * only for a colour that isn't grey.
 */
function hueOf({ r, g, b }: Color, difference: number): number {
  const most = Math.max(r, g, b)
  if (most === r) return (g - b) / difference
  return most === g ? 2 + (b - r) / difference : 4 + (r - g) / difference
}

export function toHsb(color: Color): Hsb {
  const { r, g, b } = color
  const most = Math.max(r, g, b)
  const difference = most - Math.min(r, g, b)
  // Hues between magenta and red come out negative, so 360 is added: -20.4 becomes 339.6. The two
  // checks avoid dividing by 0 for greys and for black.
  return {
    h: difference ? (60 * hueOf(color, difference) + 360) % 360 : 0,
    s: most ? (difference * 100) / most : 0,
    b: (most * 100) / 255,
  }
}

export function fromHsb({ h, s, b }: Hsb): Color {
  // 360 must become 0, as `sixths` has no seventh row. A negative hue would have no row either.
  const hue = Math.round(h) % 360
  const most = Math.round((255 * b) / 100)
  const least = ((255 - Math.round((255 * s) / 100)) * most) / 255
  const part = ((hue % 60) * (most - least)) / 60
  // Each row covers 60 degrees. Hue 340 lies in the last one, where red is greatest, green is
  // least and blue has fallen by 40/60 of the difference.
  const sixths = [
    [most, least + part, least],
    [most - part, most, least],
    [least, most, least + part],
    [least, most - part, most],
    [least + part, least, most],
    [most, least, most - part],
  ]
  const [red, green, blue] = sixths[Math.floor(hue / 60)].map(Math.round)
  return { r: red, g: green, b: blue }
}

/**
 * Palette colours carry an alpha even when opaque, so `toText` writes them as rgba.
 */
const row = (r: number, g: number, b: number, a = 1): Color => ({ r, g, b, a })

export const PALETTE: Color[] = [
  row(0, 0, 0),
  row(255, 255, 255),
  row(244, 67, 54),
  row(233, 30, 99),
  row(156, 39, 176),
  row(103, 58, 183),
  row(63, 81, 181),
  row(3, 169, 244),
  row(0, 188, 212),
  row(0, 150, 136),
  row(76, 175, 80),
  row(139, 195, 74),
  row(205, 220, 57),
  row(255, 235, 59),
  row(255, 193, 7),
  row(255, 152, 0),
  row(255, 87, 34),
  row(121, 85, 72),
  row(158, 158, 158),
  row(0, 0, 0, 0.5),
  row(0, 0, 0, 0),
]
