import { toText } from './utils'

/** Escapes what would be read as a pattern. */
export function encodeReg(text: unknown): string {
  return toText(text).replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}

/** A pattern's source that fits any of the texts. */
export const anyOf = (parts: unknown[]) => parts.map(encodeReg).join('|')

/** The pieces of a text; a list stays as it is. */
export function split<T>(list: readonly T[]): T[]
export function split(text: unknown, separator?: string): string[]
export function split(text: unknown, separator = ','): unknown[] {
  if (Array.isArray(text)) return text
  const whole = toText(text)
  if (!whole) return []
  return separator === '' ? [...whole] : whole.split(toText(separator))
}

export type TrimMode = 'both' | 'left' | 'start' | 'right' | 'end' | 'all'

/** Trims every line of a text, of white space or of the characters listed. */
export function trim(text: unknown, mode: TrimMode = 'both', characters: string | string[] = ''): string {
  const listed = split(characters).filter(Boolean)
  const run = listed.length ? `(?:${anyOf(listed)})+` : '\\s+'
  let trimmed = toText(text)
  if (mode === 'all') return trimmed.replace(new RegExp(run, 'g'), '')
  if (mode !== 'left' && mode !== 'start') trimmed = trimEnds(trimmed, listed.length ? run : '')
  if (mode !== 'right' && mode !== 'end') trimmed = trimmed.replace(new RegExp(`(^|\\n)${run}`, 'g'), '$1')
  return trimmed
}

function trimEnds(text: string, run: string): string {
  // Each run is taken in one go, with what follows it: "run, then end" would retry a long run at every character.
  const runs = new RegExp(`${run || '[^\\S\\r\\n]+'}(.)?`, 'g')
  const trimmed = text.replace(runs, (whole, next) => (next === undefined ? '' : whole))
  return run ? trimmed : trimmed.trimEnd()
}
