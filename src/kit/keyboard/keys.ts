import { lenes } from '@/lib/arr'

export type KeyboardMode = 'normal' | 'car' | 'number' | 'card'

/** The state of a keyboard that the user can switch. */
interface Side {
  /** On the keyboard for number plates: whether it shows letters and digits rather than provinces. */
  isLettered: boolean
  isUpper: boolean
  isSymbols: boolean
}

const PROVINCES = ['京沪粤津冀豫云辽黑湘', '皖鲁新苏浙赣鄂桂甘晋', '青藏宁蒙陕吉闽贵渝川', '琼使领学警挂港澳']
const LETTERS = ['ABCDEFGHIJ', 'KLMNOPQRST', 'UVWXYZ']
const DIGITS = ['1234567890']
const SYMBOLS = ['!@#$%^&()_', '-+*/={}[]|', `.,?:;'"<>\\`]
const PAD_COLUMNS = 3

export const provinces = PROVINCES.join('')

/** The rows of a number pad. '' is an empty space. */
export function padOf(mode: KeyboardMode, hasDot: boolean): string[] {
  return [...'123456789', mode === 'card' ? 'X' : hasDot ? '.' : '', '0']
}

export const padRows = (pad: string[]): string[][] => withEnds(lenes(pad, PAD_COLUMNS), [], ['删除'])

export function letterRows(mode: KeyboardMode, { isLettered, isUpper, isSymbols }: Side): string[][] {
  if (mode === 'car') {
    if (!isLettered) return withEnds(keysOf(PROVINCES), ['英'], ['删除'])
    return withEnds(keysOf([...DIGITS, ...LETTERS]), ['中'], ['删除', '清空'])
  }
  const letters = isUpper ? LETTERS : LETTERS.map((row) => row.toLowerCase())
  // Keys for switching are labelled with the state that they switch to.
  const switches = [isUpper ? '小写' : '大写', isSymbols ? '数字' : '符号']
  return withEnds(keysOf([...(isSymbols ? SYMBOLS : DIGITS), ...letters]), switches, ['删除', '清空'])
}

const keysOf = (rows: string[]): string[][] => rows.map((row) => [...row])

/** Adds keys at both ends of the last row. */
function withEnds(rows: string[][], before: string[], after: string[]): string[][] {
  return [...rows.slice(0, -1), [...before, ...(rows.at(-1) ?? []), ...after]]
}
