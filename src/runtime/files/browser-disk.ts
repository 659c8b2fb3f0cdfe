import { addressOf } from './addresses'
import type { Disk, Entries } from './disk'
import { failure, isInside, nameOf, parentOf } from './paths'

/** A file's content as buffers, for Safari's private windows, whose database can't store blobs. */
interface Bytes {
  parts: BlobPart[]
  type: string
  size: number
}
type Content = Blob | Bytes

/** An entry as stored in the database. A folder has no blob. */
interface Stored {
  blob?: Content
  time: number
}
type Tree = Map<string, Stored>
/** Entries to write, by path; undefined removes one. */
type Changes = Map<string, Stored | undefined>

const TABLE = 'files'

let lastTime = 0

/** A time for a new version of a file. It is always unique, as addresses are cached by path and time. */
function newTime(): number {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return lastTime
}

const partsOf = (content: Content) => ('parts' in content ? content.parts : [content])

const blobOf = (content: Content) => ('parts' in content ? new Blob(content.parts, content) : content)

function joined(start: Content, end: Content): Content {
  const bytes = { parts: [start, end].flatMap(partsOf), type: start.type, size: start.size + end.size }
  return 'parts' in end ? bytes : blobOf(bytes)
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('files', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore(TABLE)
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
}

function foldersAbove(path: string): string[] {
  const folder = parentOf(path)
  return folder.includes('/') ? [folder, ...foldersAbove(folder)] : []
}

/** Key ranges for a path, the folders above it and everything inside it ("0" sorts right after "/"). */
const rangesOf = (path: string) => [
  ...[path, ...foldersAbove(path)].map((key) => IDBKeyRange.only(key)),
  IDBKeyRange.bound(`${path}/`, `${path}0`, false, true),
]

/** Reads only the entries that a change of these paths can affect, so that writes don't get slower with more files. */
function readAround(table: IDBObjectStore, paths: string[], onRead: (tree: Tree) => void): void {
  const reads = paths
    .flatMap(rangesOf)
    .map((range) => ({ keys: table.getAllKeys(range), values: table.getAll(range) }))
  // A transaction's requests finish in order, so the last one completes the data.
  reads[reads.length - 1].values.onsuccess = () => {
    const tree: Tree = new Map()
    for (const { keys, values } of reads)
      keys.result.forEach((key, index) => tree.set(String(key), values.result[index]))
    onRead(tree)
  }
}

/**
 * Reads, plans and writes in one transaction, so that two windows of the app can't undo each other's changes. Returns
 * the entries at, above and inside the paths afterwards.
 */
function transact(database: IDBDatabase, paths: string[], plan: (tree: Tree) => Changes): Promise<Tree> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(TABLE, 'readwrite')
    const table = transaction.objectStore(TABLE)
    let reason: unknown
    readAround(table, paths, (tree) => {
      try {
        const changes = plan(tree)
        changes.forEach((stored, path) => (stored ? table.put(stored, path) : table.delete(path)))
        apply(changes, tree)
        transaction.oncomplete = () => resolve(tree)
      } catch (error) {
        reason = error
        transaction.abort()
      }
    })
    transaction.onabort = () =>
      reject(reason ?? failure(`write:fail ${transaction.error?.message || 'the storage is full'}`))
  })
}

function apply(changes: Changes, tree: Tree): void {
  changes.forEach((stored, path) => (stored ? tree.set(path, stored) : tree.delete(path)))
}

function subtree(tree: Tree, path: string): [string, Stored][] {
  return [...tree].filter(([key]) => key === path || isInside(key, path))
}

function withParents(changes: Changes, path: string, tree: Tree): Changes {
  for (const folder of foldersAbove(path)) {
    if (!tree.has(folder)) changes.set(folder, { time: newTime() })
  }
  return changes
}

function copied(tree: Tree, from: string, to: string): Changes {
  const source = subtree(tree, from)
  if (!source.length) throw failure(`copy:fail "${from}" is gone`)
  const changes: Changes = new Map(subtree(tree, to).map(([path]) => [path, undefined]))
  for (const [path, { blob }] of source) {
    const target = to + path.slice(from.length)
    changes.set(target, { blob, time: newTime() })
  }
  return withParents(changes, to, tree)
}

/**
 * Stores files in the browser's database. Only their handles are in memory, not their content. If the browser forbids
 * the database, the files last until the page is closed.
 */
export function browserDisk(): Disk {
  let database: IDBDatabase | undefined
  const tree: Tree = new Map()
  const urls = new Map<string, { time: number; url: string }>()

  let isCutOff = false

  async function connect(): Promise<void> {
    database = await openDatabase().catch(() => undefined)
    isCutOff = false
    // Browsers may close the connection by themselves, as iPhones do while the app is in the background.
    database?.addEventListener('close', () => (isCutOff = true))
  }

  async function change(paths: string[], plan: (tree: Tree) => Changes): Promise<void> {
    if (isCutOff) await connect()
    if (!database) return apply(plan(tree), tree)
    const fresh = await transact(database, paths, plan)
    for (const path of paths) subtree(tree, path).forEach(([key]) => tree.delete(key))
    apply(fresh, tree)
  }

  const store = (path: string, data: Content, append?: boolean) =>
    change([path], (tree) => {
      const old = tree.get(path)?.blob
      const blob = append && old ? joined(old, data) : data
      return withParents(new Map([[path, { blob, time: newTime() }]]), path, tree)
    })

  return {
    folders: {
      _doc: '/data/doc',
      _documents: '/storage/documents',
      _downloads: '/storage/downloads',
      _www: '/data/www',
    },

    open: connect,

    async scan(path) {
      await change([path], () => new Map())
      const entries: Entries = new Map()
      for (const [key, { blob, time }] of subtree(tree, path)) {
        entries.set(key, { folder: !blob, size: blob?.size ?? 0, time })
      }
      return entries
    },

    async read(path) {
      const blob = tree.get(path)?.blob
      if (!blob) throw failure(`read:fail "${path}" is gone`)
      return blobOf(blob)
    },

    write: (path, data, append) =>
      store(path, data, append).catch(async () =>
        store(path, { parts: [await data.arrayBuffer()], type: data.type, size: data.size }, append),
      ),

    mkdir: (path) =>
      change([path], (tree) => withParents(new Map([[path, { time: newTime() }]]), path, tree)),

    copy: (from, to) => change([from, to], (tree) => copied(tree, from, to)),

    move: (from, to) =>
      change([from, to], (tree) => {
        const changes = copied(tree, from, to)
        subtree(tree, from).forEach(([path]) => changes.set(path, undefined))
        return changes
      }),

    remove: (path) => change([path], (tree) => new Map(subtree(tree, path).map(([key]) => [key, undefined]))),

    url(path) {
      const stored = tree.get(path)
      if (!stored?.blob) return ''
      const known = urls.get(path)
      if (known && known.time === stored.time) return known.url
      const url = addressOf(blobOf(stored.blob), nameOf(path))
      urls.set(path, { time: stored.time, url })
      return url
    },

    pathOf: (address) => [...urls].find(([, { url }]) => url === address)?.[0],
  }
}
