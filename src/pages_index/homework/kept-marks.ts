/**
 * Marks that aren't saved yet. They are copied to the phone's storage, since the phone may end the app before the network
 * is back. When the teacher marks the class again, they can be uploaded.
 */
import { typedFolder } from '@/common/forms/typed-items'
import { rowsIn } from '@/common/stored'
import { blobToDataURL } from '@/lib/file/convert'
import { currentMember } from '@/lib/http'
import { sleep } from '@/lib/time'
import { clock } from '@/runtime/clock'
import { files } from '@/runtime/files'
import { entryOf, isSettled, takeStored, unsavedIn, type Entry, type Picture } from './marks'
import { DAY, type Work } from './record'

type KeptMark = Pick<Picture, 'url' | 'known' | 'beneath'> & {
  /** The address of the strokes, which may contain them ("data:"); '' if everything was erased. */
  layer: string
}

const LIFETIME = 7 * DAY
/** In ms. */
const LONGEST_WAIT = 1000

/** Files whose marks are still being saved, perhaps by a page that was closed. */
const inUse = new Set<string>()
let storing: Promise<unknown> = Promise.resolve()

/** Makes one change at a time, so that an older copy can't replace a newer one. A full storage mustn't stop the marks. */
function inTurn(change: () => Promise<unknown>): Promise<unknown> {
  storing = storing.then(change).catch(() => undefined)
  return Promise.race([storing, sleep(LONGEST_WAIT)])
}

export function keepMarks(entry: Entry): Promise<unknown> {
  const member = currentMember()
  const file = (entry.file ??= `${typedFolder(member)}/${entry.id}-${clock.now()}.json`)
  inUse.add(file)
  const marks = unsavedIn(entry).map((picture) => ({ ...picture, known: [...picture.known] }))
  return inTurn(async () => {
    const kept: KeptMark[] = []
    for (const { url, known, beneath, check = '', path = check } of marks)
      kept.push({ url, known, beneath, layer: path instanceof Blob ? await blobToDataURL(path) : path })
    await files.write(file, JSON.stringify(kept))
    if (currentMember() !== member) await files.remove(file)
  })
}

export function forgetMarks({ file }: Entry): void {
  if (!file) return
  inUse.delete(file)
  void inTurn(() => files.remove(file))
}

/** The work with its kept marks, ready for the queue. It can't be shown, as there are no snapshots of the strokes. */
function restored(work: Work, marks: KeptMark[], file: string): Entry {
  const entry = { ...entryOf(work), file }
  for (const { layer, ...mark } of marks) {
    const picture = entry.imageData.find(({ url }) => url === mark.url)
    // The service has saved them, but the reply came too late.
    if (!picture || picture.dataurl === layer) continue
    Object.assign(picture, mark, layer ? { data: { data: layer }, path: layer } : { data: [] })
  }
  takeStored(entry, work.checkes)
  return entry
}

/** The marks on these works that weren't saved before the app was ended. */
export async function keptMarks(works: Work[]): Promise<Entry[]> {
  await files.ready()
  const entries: Entry[] = []
  for (const { path, name, time } of files.list(typedFolder(currentMember()))) {
    const work = works.find(({ id }) => name.startsWith(`${id}-`))
    const isOld = clock.now() - time > LIFETIME
    if (inUse.has(path) || (!work && !isOld)) continue
    const entry = work && !isOld && restored(work, rowsIn<KeptMark>(await files.readText(path)), path)
    if (entry && !isSettled(entry)) entries.push(entry)
    else void inTurn(() => files.remove(path))
  }
  return entries
}
