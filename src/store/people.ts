import { clock } from '@/runtime/clock'
import { files } from '@/runtime/files'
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
/** In ms: how long a step of the work may hold up the phone. */
const STEP_TIME = 8

const fileOf = (item: string) => `_doc/people/${item}`

/** What was last given to be stored. */
const latest = new Map<string, Person[]>()
let storing: Promise<unknown> = Promise.resolve()

const sizeOf = (list: Person[]) =>
  Object.values(list).reduce(
    (sum, { teleList }) => sum + 1 + (Array.isArray(teleList) ? teleList.length : 0),
    0,
  )

async function inSteps<From, To>(list: From[], work: (entry: From) => To): Promise<To[]> {
  const done: To[] = []
  let pause = clock.now() + STEP_TIME
  for (const entry of list) {
    if (clock.now() > pause) {
      await new Promise<void>((resolve) => clock.setTimeout(resolve, 0))
      pause = clock.now() + STEP_TIME
    }
    done.push(work(entry))
  }
  return done
}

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
  // Eight million characters take half a second as one text.
  const encoder = new TextEncoder()
  const lines = await inSteps(texts, (text) => encoder.encode(`${text}\n`))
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
