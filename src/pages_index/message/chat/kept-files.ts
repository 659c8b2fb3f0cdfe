/**
 * Pictures, recordings and documents that aren't uploaded yet. The address of a chosen file is lost when the app is
 * closed, so they are copied to the phone's storage. Videos and large documents need too much of it. The copies are
 * deleted after a week.
 */
import { getFileName } from '@/lib/file'
import { getServerUnixTime } from '@/lib/time'
import { files } from '@/runtime/files'
import { storage } from '@/runtime/storage'
import { mediumOf, type ChatItem } from './item'

type KeptFile = Pick<ChatItem, 'uuid' | 'content' | 'msg' | 'timestamp'> & {
  path: string
  /** The position among the files that were chosen together, since these have the same time. */
  place: number
}

const ITEM = 'unsentfile'
/** In seconds. */
const LIFETIME = 7 * 86_400
/** In bytes. */
const LARGEST_DOCUMENT = 10_000_000

export const isAwaited = ({ timestamp }: { timestamp: number }) => getServerUnixTime() - timestamp < LIFETIME

const itemOf = ({ send, id, uuid }: ChatItem) => [ITEM, send, id, uuid].join('/')
const folderOf = (uuid: string) => `_doc/unsent/${uuid}`

function forget(name: string): void {
  const kept = storage.get(name) as KeptFile | undefined
  if (!kept) return
  storage.remove(name)
  void files.remove(folderOf(kept.uuid)).catch(() => undefined)
}

function isSmall(item: ChatItem): boolean {
  const medium = mediumOf(item)
  // A document's content ends with its size.
  const [size = Infinity] = /\d+(?=\]$)/.exec(item.content) ?? []
  return medium === 'image' || medium === 'voice' || (medium === 'file' && Number(size) <= LARGEST_DOCUMENT)
}

export const dropFile = (item: ChatItem) => forget(itemOf(item))

export async function keepFile(item: ChatItem, place: number): Promise<void> {
  const { uuid, content, msg, timestamp, path = '' } = item
  const [, , , name] = getFileName(path) || []
  if (!name || !isSmall(item) || storage.get(itemOf(item))) return
  const copy = await files.copy(path, `${folderOf(uuid)}/${name}`).catch(() => undefined)
  if (!copy) return
  const kept: KeptFile = {
    uuid,
    content: content.replace(path, () => copy.path),
    msg,
    timestamp,
    path: copy.path,
    place,
  }
  storage.set(itemOf(item), kept)
  // The file was uploaded before the copy was finished.
  if (!item.content.includes(path)) dropFile(item)
}

/** The files that a member couldn't send to a conversation, oldest first, with addresses that are valid now. */
export async function keptFiles(member: string, conversation: string): Promise<KeptFile[]> {
  const isReady = await files.ready().then(
    () => true,
    () => false,
  )
  if (!isReady) return []
  const items = storage.keys().filter((name) => name.startsWith(`${ITEM}/`))
  const found = items.flatMap((name) => {
    const kept = storage.get(name) as KeptFile
    const path = files.localUrl(kept.path)
    if (!path || !isAwaited(kept)) forget(name)
    else if (name.startsWith(`${ITEM}/${member}/${conversation}/`))
      return { ...kept, path, content: kept.content.replace(kept.path, () => path) }
    return []
  })
  return found.sort((a, b) => a.timestamp - b.timestamp || a.place - b.place)
}
