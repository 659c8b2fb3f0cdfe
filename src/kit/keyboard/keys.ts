import { lenes } from '@/lib/arr'

export type KeyboardMode = 'normal' | 'car' | 'number' | 'card'

/** What a keyboard shows besides the keys of its mode. */
interface Side {
  /** A plate's letters and digits, not its provinces. */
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

/** The keys of a digit pad in the order of its rows; '' is a blank one. */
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
  // A key that switches is named after what it brings.
  const switches = [isUpper ? '小写' : '大写', isSymbols ? '数字' : '符号']
  return withEnds(keysOf([...(isSymbols ? SYMBOLS : DIGITS), ...letters]), switches, ['删除', '清空'])
}

const keysOf = (rows: string[]): string[][] => rows.map((row) => [...row])

/** Rows whose last one has more keys around it. */
function withEnds(rows: string[][], before: string[], after: string[]): string[][] {
  return [...rows.slice(0, -1), [...before, ...(rows.at(-1) ?? []), ...after]]
}
