import { trim, type TrimMode } from '@/lib/text'

export type InputType = 'text' | 'textarea' | 'number' | 'digit' | 'password' | 'idcard' | 'tel'

/** The native input types. Not "number", which drops leading zeros and hides invalid text. */
const NATIVE_TYPES: Partial<Record<InputType, string>> = { password: 'password', tel: 'tel' }
const KEYBOARDS: Partial<Record<InputType, string>> = { number: 'numeric', digit: 'decimal', tel: 'tel' }
const NUMBERS: InputType[] = ['number', 'digit', 'idcard', 'tel']

export const nativeType = (type: InputType): string => NATIVE_TYPES[type] ?? 'text'

export const keyboardOf = (type: InputType): string | undefined => KEYBOARDS[type]

/** The value of a typed text, trimmed according to its type or `mode`. */
export function valueOf(text: string, type: InputType, mode?: TrimMode | 'none'): string {
  if (!mode && NUMBERS.includes(type)) return trim(text, 'all')
  // Blanks may be part of a password, or indent a paragraph.
  const keeps = mode ? mode === 'none' : type === 'password' || type === 'textarea'
  return keeps ? text : trim(text, mode && mode !== 'none' ? mode : 'both')
}

/** Removes blanks and hyphens from a pasted number, which would otherwise exceed the maximum length. */
export function withoutGaps(text: string, type: InputType): string {
  if (!NUMBERS.includes(type)) return text
  return text.replace(/\s/g, '').replace(/(\d)-(?=\d)/g, '$1')
}

const MOST_MATES = 6

/** The suggestions that contain the typed text. */
export function matesFor(text: string, mates: readonly (string | number)[]): string[] {
  const offered = [...new Set(mates.map(String))]
  return offered.filter((mate) => mate && mate !== text && mate.includes(text)).slice(0, MOST_MATES)
}
