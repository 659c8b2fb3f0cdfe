/** Two people have changed the same value: what both changes make of it together. */
import type { AttachItem } from '@/kit/attach/item'
import { split } from '@/lib/text'
import { isRecord, toText, type Row } from '@/lib/utils'

/** Both people's additions to a list, and removals from it. An item without a key is an addition. */
function mergedList<Item>(newest: Item[], opened: Item[], edited: Item[], keyOf: (item: Item) => unknown) {
  const twinOf = (list: Item[], item: Item) => {
    const key = keyOf(item)
    return key ? list.find((other) => keyOf(other) === key) : undefined
  }
  const kept = newest.filter((item) => !twinOf(opened, item) || twinOf(edited, item))
  const added = edited.filter((item) => !twinOf(opened, item) && !twinOf(newest, item))
  return [...kept.map((item) => twinOf(edited, item) ?? item), ...added]
}

export const mergedFiles = (newest: AttachItem[], opened: AttachItem[], edited: AttachItem[]): AttachItem[] =>
  mergedList(newest, opened, edited, ({ url }) => url)

const isFile = (value: unknown): value is AttachItem => isRecord(value) && Boolean(value.url || value.path)
const areFiles = (value: unknown): value is AttachItem[] => Array.isArray(value) && value.every(isFile)
const isRichText = (value: unknown): value is Row => isRecord(value) && areFiles(value.list)
const areRichTexts = (value: unknown): value is Row[] => Array.isArray(value) && value.every(isRichText)

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * Nothing where only a person can decide. A list of codes or names, as an array or joined by commas, is known by
 * `isList` alone: a title may have commas, too.
 */
export function merged(newest: unknown, opened: unknown, edited: unknown, isList = false): unknown {
  if (isSame(newest, opened) || isSame(newest, edited)) return edited
  if (isSame(edited, opened)) return newest
  if (isList) {
    const list = mergedList(split(newest), split(opened), split(edited), toText)
    return Array.isArray(newest) ? list : list.join()
  }
  if (areFiles(newest) && areFiles(opened) && areFiles(edited)) return mergedFiles(newest, opened, edited)
  const isRich = [newest, opened, edited].every(isRichText) || [newest, opened, edited].every(areRichTexts)
  if (!isRich) return undefined
  const [latest, before, own] = [newest, opened, edited].map((value) => Object(value))
  const names = Object.keys(own)
  const values = names.map((name) => merged(latest[name], before[name], own[name]))
  if (values.includes(undefined) || names.length !== Object.keys(latest).length) return undefined
  return Array.isArray(own) ? values : Object.fromEntries(names.map((name, at) => [name, values[at]]))
}
