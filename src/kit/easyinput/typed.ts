import { trim, type TrimMode } from '@/lib/text'

export type InputType = 'text' | 'textarea' | 'number' | 'digit' | 'password' | 'idcard' | 'tel'

/** What the browser is asked for; "number" itself would drop leading zeros and hide what isn't one. */
const NATIVE_TYPES: Partial<Record<InputType, string>> = { password: 'password', tel: 'tel' }
const KEYBOARDS: Partial<Record<InputType, string>> = { number: 'numeric', digit: 'decimal', tel: 'tel' }
const NUMBERS: InputType[] = ['number', 'digit', 'idcard', 'tel']

export const nativeType = (type: InputType): string => NATIVE_TYPES[type] ?? 'text'

export const keyboardOf = (type: InputType): string | undefined => KEYBOARDS[type]

/** The value that a typed text stands for. */
export function valueOf(text: string, type: InputType, mode?: TrimMode | 'none'): string {
  if (!mode && NUMBERS.includes(type)) return trim(text, 'all')
  // Blanks may belong to a password, and begin the paragraphs of a letter.
  const keeps = mode ? mode === 'none' : type === 'password' || type === 'textarea'
  return keeps ? text : trim(text, mode && mode !== 'none' ? mode : 'both')
}

/** A pasted "138 0013-8000" would lose its last digits to the field's length. */
export function withoutGaps(text: string, type: InputType): string {
  if (!NUMBERS.includes(type)) return text
  return text.replace(/\s/g, '').replace(/(\d)-(?=\d)/g, '$1')
}

const MOST_MATES = 6

/** The candidates that go on with what was typed. */
export function matesFor(text: string, mates: readonly (string | number)[]): string[] {
  const offered = [...new Set(mates.map(String))]
  return offered.filter((mate) => mate && mate !== text && mate.includes(text)).slice(0, MOST_MATES)
}
