import { momentOf, namesOf, textOf, type Entry } from './entry'

export type Mode = '' | 'range' | 'multi'

/** What a picker holds: one entry, the two ends of a range, or chosen entries and behind them the working one. */
export interface Choice {
  pickerArr: Entry[]
  /** The entry that the wheels edit. */
  pickerIndex: number
  /** Several: the entries as they were before the one that is edited was changed. */
  pickerArrBefore: Entry[]
}

/** What was chosen; in each list a range begins with its start, and the working entry comes last. */
export interface Picked {
  picker: Entry[]
  timestamp: number[]
  date: Date[]
  text: string[]
}

const sameEntry = (type: string, a: Entry, b: Entry) => namesOf(type).every((name) => a[name] === b[name])

/** The wheels stand at another entry. Among several, the working entry follows what becomes of a chosen one. */
export function change({ pickerArr, pickerIndex }: Choice, entry: Entry, mode: Mode): Partial<Choice> {
  const last = pickerArr.length - 1
  const isChanged = (at: number) => at === pickerIndex || (mode === 'multi' && at === last)
  return { pickerArr: pickerArr.map((old, at) => (isChanged(at) ? { ...entry } : old)) }
}

/** A tap on a chosen entry. */
export function choose({ pickerArr }: Choice, index: number): Choice {
  const entries = [...pickerArr.slice(0, -1), { ...pickerArr[index] }]
  return { pickerArr: entries, pickerIndex: index, pickerArrBefore: entries }
}

/**
 * The working entry becomes a chosen one, with `fresh` as the next to work on; a chosen one that was edited is done.
 * An entry that is there already is refused ("taken"), or gets its old value back ("restored").
 */
export function add(
  { pickerArr, pickerIndex, pickerArrBefore }: Choice,
  fresh: Entry,
  type: string,
  repeat: boolean,
): Partial<Choice> | 'taken' | 'restored' {
  const last = pickerArr.length - 1
  const isWorking = pickerIndex === last
  const isTaken = pickerArr
    .slice(0, last)
    .some((entry, at) => at !== pickerIndex && sameEntry(type, entry, pickerArr[pickerIndex]))
  if (isTaken && !repeat) return isWorking || !pickerArrBefore.length ? 'taken' : 'restored'
  if (!isWorking) return { pickerIndex: last }
  const entries = [...pickerArr, fresh]
  return { pickerArr: entries, pickerIndex: last + 1, pickerArrBefore: entries }
}

export function remove({ pickerArr }: Choice, index: number): Choice {
  const entries = pickerArr.filter((_, at) => at !== index)
  return {
    pickerArr: entries,
    pickerIndex: Math.min(index, entries.length - 1),
    // Or a later duplicate would bring it back.
    pickerArrBefore: entries,
  }
}

function inOrder(entries: Entry[], mode: Mode, timeOf: (entry: Entry) => number): Entry[] {
  const sorted = (some: Entry[]) => [...some].sort((a, b) => timeOf(a) - timeOf(b))
  if (mode === 'range') return sorted(entries.slice(0, 2))
  return mode === 'multi' ? [...sorted(entries.slice(0, -1)), ...entries.slice(-1)] : entries.slice(0, 1)
}

export function pickedOf(entries: Entry[], mode: Mode, type: string, now: number): Picked {
  const timeOf = (entry: Entry) => momentOf(entry, type, now).getTime()
  const ordered = inOrder(entries, mode, timeOf)
  const date = ordered.map((entry) => momentOf(entry, type, now))
  return {
    picker: mode === 'multi' ? [...entries] : ordered,
    timestamp: date.map((one) => one.getTime()),
    date,
    text: date.map((one) => textOf(one, type)),
  }
}
