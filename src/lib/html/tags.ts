import { encodeReg, split } from '../text'
import { toText } from '../utils'

/** The pattern for a tag's attributes. Quoted values may contain a ">". */
export const ATTRIBUTES = `(?:[^<>"']|"[^"]*"|'[^']*')*`

/** The pattern for an opening tag. "a" must not match the beginning of "audio". */
export const openingTag = (name: string) => `<${encodeReg(name)}(?=[\\s/>])${ATTRIBUTES}>`

/** The tag names as a list: "img" by default, undefined if the value isn't valid. */
export function readNames(names: unknown): string[] | undefined {
  if (names === undefined || names === null || names === '') return ['img']
  if (typeof names === 'string') return split(names).filter(Boolean)
  return Array.isArray(names) ? names.map(toText).filter(Boolean) : undefined
}
