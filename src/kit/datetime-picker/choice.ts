import { entryOf, momentOf, namesOf, textOf, type Entry } from './entry'

export type Mode = '' | 'range' | 'multi'

/** One entry; for a range, its start and end; in multi mode, the chosen entries followed by the one being edited. */
export interface Choice {
  pickerArr: Entry[]
  /** The position of the entry that the wheels edit. */
  pickerIndex: number
  /** In multi mode, the entries before the current edit. */
  pickerArrBefore: Entry[]
}

/** The data of `change`. A range starts with its beginning, and in multi mode the entry being edited comes last. */
export interface Picked {
  picker: Entry[]
  timestamp: number[]
  date: Date[]
  text: string[]
}

const sameEntry = (type: string, a: Entry, b: Entry) => namesOf(type).every((name) => a[name] === b[name])

/** Replaces the entry that the wheels edit. In multi mode, the last entry gets the same value. */
export function change({ pickerArr, pickerIndex }: Choice, entry: Entry, mode: Mode): Partial<Choice> {
  const last = pickerArr.length - 1
  const isChanged = (at: number) => at === pickerIndex || (mode === 'multi' && at === last)
  return { pickerArr: pickerArr.map((old, at) => (isChanged(at) ? { ...entry } : old)) }
}

/** Moves the end of a range when its start passes it, keeping the length. */
export function followingEnd([start, end]: Entry[], movedStart: Entry, type: string, now: number): Entry {
  const timeOf = (entry: Entry) => momentOf(entry, type, now).getTime()
  return entryOf(new Date(timeOf(end) + timeOf(movedStart) - timeOf(start)), type)
}

/** Starts editing an entry that was already chosen. */
export function choose({ pickerArr }: Choice, index: number): Choice {
  const entries = [...pickerArr.slice(0, -1), { ...pickerArr[index] }]
  return { pickerArr: entries, pickerIndex: index, pickerArrBefore: entries }
}

/**
 * Adds the last entry to the chosen ones and starts a new one (`fresh`), or ends editing a chosen one. A duplicate is
 * refused ("taken"), or if it came from editing, the edit is undone ("restored").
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

/** The entries with the last one among the chosen, without duplicates. */
export function settled(entries: Entry[], type: string): Entry[] {
  const working = entries[entries.length - 1]
  return entries.slice(0, -1).some((entry) => sameEntry(type, entry, working))
    ? entries
    : [...entries, working]
}

export function remove({ pickerArr }: Choice, index: number): Choice {
  const entries = pickerArr.filter((_, at) => at !== index)
  return {
    pickerArr: entries,
    pickerIndex: Math.min(index, entries.length - 1),
    // Otherwise, undoing a later duplicate would restore the removed entry.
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
