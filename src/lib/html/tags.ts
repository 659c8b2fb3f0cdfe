import { encodeReg, split } from '../text'
import { toText } from '../utils'

/** The pattern of a tag's attributes; a quoted value may hold a ">". */
export const ATTRIBUTES = `(?:[^<>"']|"[^"]*"|'[^']*')*`

/** The pattern of an opening tag; "a" is not the beginning of "audio". */
export const openingTag = (name: string) => `<${encodeReg(name)}(?=[\\s/>])${ATTRIBUTES}>`

/** Tag names as a list: pictures when none are given, undefined for what names no tags. */
export function readNames(names: unknown): string[] | undefined {
  if (names === undefined || names === null || names === '') return ['img']
  if (typeof names === 'string') return split(names).filter(Boolean)
  return Array.isArray(names) ? names.map(toText).filter(Boolean) : undefined
}
