/** Merges two people's changes of the same value. */
import type { AttachItem } from '@/kit/attach/item'
import { nameOf } from '@/kit/file-picker/entries'
import { trim } from '@/lib/html'
import { split } from '@/lib/text'
import { isRecord, toText, type Row } from '@/lib/utils'

/** Merges both people's additions to a list and removals from it. An item without a key counts as added. */
function mergedList<Item>(newest: Item[], opened: Item[], edited: Item[], keyOf: (item: Item) => unknown) {
  const twinOf = (list: Item[], item: Item) => {
    const key = keyOf(item)
    return key ? list.find((other) => keyOf(other) === key) : undefined
  }
  const kept = newest.filter((item) => !twinOf(opened, item) || twinOf(edited, item))
  const added = edited.filter((item) => !twinOf(opened, item) && !twinOf(newest, item))
  const ownOf = (item: Item) => {
    const own = twinOf(edited, item)
    return own && !looksSame(own, twinOf(opened, item), true) ? own : item
  }
  return [...kept.map(ownOf), ...added]
}

export const mergedFiles = (newest: AttachItem[], opened: AttachItem[], edited: AttachItem[]): AttachItem[] =>
  mergedList(newest, opened, edited, ({ url }) => url)

const isFile = (value: unknown): value is AttachItem => isRecord(value) && Boolean(value.url || value.path)
const areFiles = (value: unknown): value is AttachItem[] => Array.isArray(value) && value.every(isFile)
const isRichText = (value: unknown): value is Row => isRecord(value) && areFiles(value.list)
const areRichTexts = (value: unknown): value is Row[] => Array.isArray(value) && value.every(isRichText)

/**
 * A text as it is compared. The form for a stored rich text shows it without line breaks, no-break spaces and empty
 * paragraphs. Services trim texts, and store the letter of an ID number as a capital.
 */
const textLook = (text: string): string =>
  (/^\s*<\w/.test(text) ? trim(text) : text).trim().replace(/^\d{17}x$/, (number) => number.toUpperCase())

/** A copy of a record with its texts as they are compared. */
export const withTextLooks = <Value>(record: Value): Value =>
  JSON.parse(JSON.stringify(record, (_, value) => (typeof value === 'string' ? textLook(value) : value)))

/**
 * A value as people see it: a number is the same as its text, a file is the one at its address, and a time that was
 * picked needs no seconds.
 */
function looks(value: unknown, hasNames: boolean): unknown {
  if (Array.isArray(value)) return value.map((one) => looks(one, hasNames))
  if (isFile(value)) return [value.url || value.path, hasNames && nameOf(value)]
  if (isRecord(value)) return Object.entries(value).map(([name, one]) => [name, looks(one, hasNames)])
  return textLook(toText(value)).replace(/^(\d{4}-\d\d-\d\d \d\d:\d\d):00$/, '$1')
}

/**
 * With `hasNames`, files must have the same names, too. Without, what was sent is recognised even if the service returns
 * the names in another form.
 */
export const looksSame = (one: unknown, other: unknown, hasNames = false): boolean =>
  one === other || JSON.stringify(looks(one, hasNames)) === JSON.stringify(looks(other, hasNames))

/**
 * Merges two changes of a value: `opened` is its old state, `newest` the other person's, `edited` the user's. Where
 * only the user can decide, `isOwnFirst` tells whose change to keep. `isList` marks a list of codes or names, which may
 * be joined by commas.
 */
export function merged(
  newest: unknown,
  opened: unknown,
  edited: unknown,
  isOwnFirst: boolean,
  isList = false,
): unknown {
  if (looksSame(newest, opened, true) || looksSame(newest, edited)) return edited
  if (looksSame(edited, opened, true)) return newest
  if (isList) {
    const list = mergedList(split(newest), split(opened), split(edited), toText)
    return Array.isArray(newest) ? list : list.join()
  }
  if (areFiles(newest) && areFiles(opened) && areFiles(edited)) return mergedFiles(newest, opened, edited)
  const isRich = [newest, opened, edited].every(isRichText) || [newest, opened, edited].every(areRichTexts)
  const [latest, before, own] = [newest, opened, edited].map((value) => Object(value))
  const names = Object.keys(own)
  if (!isRich || names.length !== Object.keys(latest).length) return isOwnFirst ? edited : newest
  const values = names.map((name) => merged(latest[name], before[name], own[name], isOwnFirst))
  return Array.isArray(own) ? values : Object.fromEntries(names.map((name, at) => [name, values[at]]))
}
