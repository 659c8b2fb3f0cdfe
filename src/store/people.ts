import { files } from '@/runtime/files'
import { inSteps } from '@/runtime/steps'
import { storage } from '@/runtime/storage'
import type { StoreKey, StoreState } from './state'

/**
 * The people of the school. A large one has thousands, which are neither watched one by one nor stored while somebody
 * waits: the service has them as well.
 */
export const PEOPLE = ['vuex_contact', 'vuex_group', 'vuex_list'] as const satisfies StoreKey[]
type Person = StoreState['vuex_group' | 'vuex_list'][number]

/** So many are stored at once. */
const FEW = 100
/** In characters. A browser has room for five million, and unsent messages need some of it. */
const LONGEST_ITEM = 2_000_000
/** Stands in the storage for a list that lies in a file. */
const IN_FILE = 'file'

const fileOf = (item: string) => `_doc/people/${item}`

/** What was last given to be stored. */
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
  // Eight million characters take half a second in one piece.
  const lines = await inSteps(texts, (text) => new Blob([text, '\n']))
  await files.write(fileOf(item), new Blob(lines))
  if (isLatest()) storage.set(item, IN_FILE)
}

/** Few people are in the storage on return, many a moment later. What the storage can't hold goes into a file. */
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

/** A list that lies in a file; nothing if it doesn't, or newer people have come. */
export async function readPeople(item: string): Promise<Person[] | undefined> {
  if (latest.has(item) || storage.get(item) !== IN_FILE) return undefined
  const text = await files.readText(fileOf(item)).catch(() => '')
  const list = await inSteps(text.split('\n').filter(Boolean), (line): Person => JSON.parse(line))
  return latest.has(item) ? undefined : list
}
