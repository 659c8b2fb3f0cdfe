import { checkCardid } from '@/lib/checks'
import { checkForm } from '@/lib/utils'
import { provinces, type KeyboardMode } from './keys'

/** The result of pressing a key: the new text, or none if the key isn't allowed, and a message to show. */
interface Typed {
  text?: string
  message?: string
}

const DONE = '已经输完'
const WRONG = { car: '不合法车牌号', card: '不合法身份证' }
const CARD_LENGTH = 18

/** Characters that are only allowed at the end of a number plate with seven characters. */
const CLOSING = '港澳台学警挂'
const CLOSED = new RegExp(`.[${CLOSING}]$`)

/** What a number plate must look like before a key of this kind is allowed. */
const BEFORE = {
  province: /^$/,
  closing: new RegExp(`^[${provinces}][A-Z].{4}$`, 'i'),
  letter: new RegExp(`^[${provinces}]`),
  digit: new RegExp(`^[${provinces}][A-Z]`, 'i'),
}

/** Replaces the character at `place`, or appends the key. */
function put(text: string, key: string, place = -1): string {
  const characters = [...text]
  if (place < 0 || place >= characters.length) return text + key
  return characters.with(place, key).join('')
}

/** Removes the character at `place`, or the last one. */
export function take(text: string, place = -1): { text: string; taken: string } {
  const characters = [...text]
  const at = place < 0 || place >= characters.length ? characters.length - 1 : place
  const [taken = ''] = characters.splice(at, 1)
  return { text: characters.join(''), taken }
}

export function type(mode: KeyboardMode, text: string, key: string, place?: number): Typed {
  const next = put(text, key, place)
  if (mode === 'car') return typePlate(text, key, next)
  if (mode === 'card') return typeCard(text, key, next)
  return { text: next }
}

/** The length of a number plate. Those of electric cars have eight characters, with D or F in third or last place. */
function plateLength(plate: string): number {
  return /^..(?:[DF]|\d{5}[DF])/i.test(plate) ? 8 : 7
}

function typePlate(plate: string, key: string, next: string): Typed {
  if (CLOSED.test(plate)) return {}
  const verdict = (text: string) => (checkForm(text, 'carno') ? DONE : WRONG.car)
  const kind = kindOf(key)
  if (!BEFORE[kind].test(plate)) return { message: WRONG.car }
  if (kind === 'closing') return { text: next, message: verdict(next) }
  if (next.length > plateLength(next)) return { message: verdict(plate) }
  return { text: next, message: next.length === plateLength(next) ? verdict(next) : undefined }
}

function kindOf(key: string): keyof typeof BEFORE {
  if (CLOSING.includes(key)) return 'closing'
  if (provinces.includes(key)) return 'province'
  return /\d/.test(key) ? 'digit' : 'letter'
}

function typeCard(card: string, key: string, next: string): Typed {
  const verdict = (text: string) => (checkCardid(text) ? DONE : WRONG.card)
  if (next.length > CARD_LENGTH) return { message: verdict(card) }
  if (key === 'X' && card.length < CARD_LENGTH - 1) return { message: WRONG.card }
  return { text: next, message: next.length === CARD_LENGTH ? verdict(next) : undefined }
}
