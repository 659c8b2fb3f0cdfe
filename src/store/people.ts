import { files } from '@/runtime/files'
import { inSteps } from '@/runtime/steps'
import { storage } from '@/runtime/storage'
import type { StoreKey, StoreState } from './state'

/**
 * The people in the contact book. There may be thousands, so changes to them aren't observed, and they are stored in
 * the background. If they get lost, the service still has them.
 */
export const PEOPLE = ['vuex_contact', 'vuex_group', 'vuex_list'] as const satisfies StoreKey[]
type Person = StoreState['vuex_group' | 'vuex_list'][number]

/** Up to this many people are stored immediately. */
const FEW = 100
/** In characters. Browsers can store five million in total, and unsent messages need some of them. */
const LONGEST_ITEM = 2_000_000
/** Stored in place of a list that is in a file. */
const IN_FILE = 'file'

const fileOf = (item: string) => `_doc/people/${item}`

/** The last list to be stored, by key. */
const latest = new Map<string, Person[]>()
let storing: Promise<unknown> = Promise.resolve()

const sizeOf = (list: Person[]) =>
  Object.values(list).reduce(
    (sum, { teleList }) => sum + 1 + (Array.isArray(teleList) ? teleList.length : 0),
    0,
  )

async function removeFile(item: string): Promise<void> {
  await files.ready()
  if (files.exists(fileOf(item))) await files.remove(fileOf(item))
}

async function storeMany(item: string, list: Person[]): Promise<void> {
  const isLatest = () => latest.get(item) === list
  const texts = await inSteps(list, (entry) => JSON.stringify(entry))
  if (!isLatest()) return
  const length = texts.reduce((sum, text) => sum + text.length, 0)
  if (length < LONGEST_ITEM && storage.setText(item, `[${texts.join()}]`)) return removeFile(item)
  // Processing eight million characters at once would take half a second.
  const lines = await inSteps(texts, (text) => new Blob([text, '\n']))
  await files.write(fileOf(item), new Blob(lines))
  if (isLatest()) storage.set(item, IN_FILE)
}

/** Stores people: a few immediately, many after a moment. If the storage is too small, they are written to a file. */
export function storePeople(item: string, list: Person[]): void {
  latest.set(item, list)
  const isFew = sizeOf(list) <= FEW
  if (isFew) storage.set(item, list)
  const store = () => {
    if (latest.get(item) !== list) return undefined
    return isFew ? removeFile(item) : storeMany(item, list)
  }
  storing = storing.then(store).catch(() => undefined)
}

/** Reads a list from its file; undefined if it isn't in one, or if there is a newer list. */
export async function readPeople(item: string): Promise<Person[] | undefined> {
  if (latest.has(item) || storage.get(item) !== IN_FILE) return undefined
  const text = await files.readText(fileOf(item)).catch(() => '')
  const list = await inSteps(text.split('\n').filter(Boolean), (line): Person => JSON.parse(line))
  return latest.has(item) ? undefined : list
}
