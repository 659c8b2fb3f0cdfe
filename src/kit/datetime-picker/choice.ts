import { entryOf, momentOf, namesOf, textOf, type Entry } from './entry'

export type Mode = '' | 'range' | 'multi'

/** One entry, the two ends of a range, or in multi mode the chosen entries and last the working one. */
export interface Choice {
  pickerArr: Entry[]
  /** Index of the entry that the wheels edit. */
  pickerIndex: number
  /** Multi mode: a copy of the entries from before the current edit. */
  pickerArrBefore: Entry[]
}

/** The payload of `change`. In each list a range begins with its start, and the working entry comes last. */
export interface Picked {
  picker: Entry[]
  timestamp: number[]
  date: Date[]
  text: string[]
}

const sameEntry = (type: string, a: Entry, b: Entry) => namesOf(type).every((name) => a[name] === b[name])

/** Replaces the edited entry. In multi mode the working entry takes the same value. */
export function change({ pickerArr, pickerIndex }: Choice, entry: Entry, mode: Mode): Partial<Choice> {
  const last = pickerArr.length - 1
  const isChanged = (at: number) => at === pickerIndex || (mode === 'multi' && at === last)
  return { pickerArr: pickerArr.map((old, at) => (isChanged(at) ? { ...entry } : old)) }
}

/** What the end of a range becomes when its start moves past it: the range keeps its length. */
export function followingEnd([start, end]: Entry[], movedStart: Entry, type: string, now: number): Entry {
  const timeOf = (entry: Entry) => momentOf(entry, type, now).getTime()
  return entryOf(new Date(timeOf(end) + timeOf(movedStart) - timeOf(start)), type)
}

/** Starts editing a chosen entry. */
export function choose({ pickerArr }: Choice, index: number): Choice {
  const entries = [...pickerArr.slice(0, -1), { ...pickerArr[index] }]
  return { pickerArr: entries, pickerIndex: index, pickerArrBefore: entries }
}

/**
 * Adds the working entry to the chosen ones, with `fresh` as the next working entry, or ends the edit of a chosen one.
 * A duplicate is refused ("taken"), or an edit that led to one is undone ("restored").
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

/** The entries with the working one among the chosen, once. */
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
    // Otherwise undoing a later duplicate would bring the removed entry back.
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
