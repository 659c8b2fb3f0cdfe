import { empty, toNumber, toText } from '../utils'

const UNIT_TIMES = { d: 86_400_000, h: 3_600_000, m: 60_000, s: 1000, l: 1 }
type Letter = keyof typeof UNIT_TIMES
const LETTERS: Letter[] = ['d', 'h', 'm', 's', 'l']
const MOST_DECIMALS = 100

/** The value for a letter. The pattern's first unit also includes everything that larger units would contain. */
function valueOf(letter: Letter, time: number, pattern: string): number {
  const whole = Math.floor(time / UNIT_TIMES[letter])
  switch (letter) {
    case 'd':
      return whole
    case 'h':
      return pattern.startsWith('h') ? whole : whole % 24
    case 'm':
      return pattern.startsWith('m') ? whole : whole % 60
    case 's':
      return whole % 60
    case 'l':
      return whole % 1000
  }
}

function writeParts(time: number, pattern: string): string {
  const written = new Set<string>()
  return pattern.replace(/([dhmsl])\1*/g, (run, letter: Letter) => {
    if (written.has(letter)) return run
    written.add(letter)
    return String(valueOf(letter, time, pattern)).padStart(pattern.includes(letter + letter) ? 2 : 1, '0')
  })
}

/** Removes leading parts that are 0, with their separators. If everything is 0, one zero remains. */
function stripZeros(text: string): string {
  const rest = text.replace(/^00/, '').replace(/^0/, '')
  if (rest === text || !rest) return text
  const next = rest.search(/[\d ]/)
  return stripZeros(next < 0 ? '' : rest.slice(next))
}

/** Reads a duration: null has none, a text counts by its leading digits, and other values count as 0. */
function readDuration(value: unknown): number {
  const number = toNumber(value)
  return Number.isFinite(number) ? number : parseInt(toText(value)) || 0
}

/**
 * Formats a duration in seconds (or milliseconds), by a pattern of d, h, m, s and l. If a number is passed instead of a
 * flag, the pattern's largest unit is shown with that many decimals.
 */
export function format(
  duration?: unknown,
  pattern: unknown = 'hh:mm:ss',
  strip: boolean | number = false,
  inMilliseconds: boolean | number = false,
  decimals = 0,
): string {
  if (duration === null) return ''
  if (typeof strip === 'number') return format(duration, pattern, false, false, strip)
  if (typeof inMilliseconds === 'number') return format(duration, pattern, strip, false, inMilliseconds)
  const value = readDuration(duration)
  const time = Math.trunc(Math.abs(value) * (inMilliseconds ? 1 : 1000))
  const wanted = typeof pattern === 'string' && !empty(pattern) ? pattern.toLowerCase() : 'hh:mm:ss'
  const sign = value < 0 ? '-' : ''
  const largest = LETTERS.find((letter) => letter !== 'l' && wanted.includes(letter))
  if (decimals > 0 && largest) {
    const amount = (time / UNIT_TIMES[largest]).toFixed(Math.min(decimals, MOST_DECIMALS))
    return sign + wanted.replace(new RegExp(`${largest}+`), amount)
  }
  const text = writeParts(time, wanted)
  return sign + (strip ? stripZeros(text) : text)
}

/** Formats seconds as "mm:ss", or "h:mm:ss" from an hour on. With `short` false, always the latter. */
export function formatTime(seconds?: unknown, short = true): string {
  const whole = Math.max(0, Math.trunc(toNumber(seconds)) || 0)
  return format(whole, short && whole < 3600 ? 'mm:ss' : 'h:mm:ss')
}
