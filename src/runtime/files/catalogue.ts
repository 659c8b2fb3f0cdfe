import type { Disk, Entries } from './disk'
import { failure, isInside, isRoot, nameOf, parentOf, readable, resolvePath, rootOf, ROOTS } from './paths'

export interface FileEntry {
  /** The path in its normal form, such as "_downloads/a/b.txt". */
  path: string
  name: string
  folder: boolean
  size: number
  time: number
}

/** Lists the files synchronously from an index, and makes all changes to them. */
export class Catalogue {
  private index: Entries = new Map()
  private readonly unread = new Set<string>()
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly disk: Disk) {}

  async open(): Promise<void> {
    await this.disk.open()
    await this.refresh()
  }

  refresh(): Promise<void> {
    return this.inTurn(async () => {
      for (const root of ROOTS) if (root !== '_www') await this.look(root)
    })
  }

  resolve(path: string): string {
    return resolvePath(this.disk.pathOf(path) ?? path, this.disk.folders)
  }

  /** The normal form of a path; undefined if it isn't in one of the app's folders. */
  own(address: string): string | undefined {
    try {
      return this.resolve(address)
    } catch {
      return undefined
    }
  }

  /** The entry at a path. From here on, all functions expect paths in their normal form. */
  entry(path: string): FileEntry | undefined {
    const entry = isRoot(path) ? { folder: true, size: 0, time: 0 } : this.index.get(path)
    return entry && { path, name: nameOf(path), ...entry }
  }

  children(folder: string): FileEntry[] {
    const paths = [...this.index.keys()].filter((path) => parentOf(path) === folder)
    return paths.sort().flatMap((path) => this.entry(path) ?? [])
  }

  mustExist(path: string): FileEntry {
    const entry = this.entry(path)
    if (!entry) throw failure(`"${path}" doesn't exist`)
    return entry
  }

  mustBeWritable(path: string): void {
    if (isRoot(path)) throw failure(`"${path}" is one of the app's own folders and stays`)
    if (rootOf(path) === '_www') throw failure(`"${path}" belongs to the app and is read only`)
    for (let folder = parentOf(path); folder; folder = parentOf(folder)) {
      if (this.entry(folder)?.folder === false) throw failure(`"${folder}" is a file, not a folder`)
    }
  }

  /**
   * Changes files once earlier changes have finished. `check` runs just before, on an up-to-date index. Afterwards, the
   * index is updated from the disk.
   */
  async change(paths: string[], check: () => void, work: () => Promise<void>): Promise<void> {
    try {
      await this.inTurn(async () => {
        check()
        await work()
        for (const path of paths) await this.look(this.unread.has(rootOf(path)) ? rootOf(path) : path)
      })
    } catch (error) {
      throw readable(error)
    }
  }

  /** Runs one change at a time, so that appended data stays in order and the index is always consistent. */
  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.last.then(work)
    this.last = turn.catch(() => undefined)
    return turn
  }

  private async look(path: string): Promise<void> {
    const found = await this.disk.scan(path)
    if (isRoot(path)) this.unread[found ? 'delete' : 'add'](path)
    const next: Entries = new Map([...this.index].filter(([key]) => key !== path && !isInside(key, path)))
    found?.forEach((entry, key) => next.set(key, entry))
    for (let folder = parentOf(path); found?.size && folder; folder = parentOf(folder)) {
      if (!next.has(folder)) next.set(folder, { folder: true, size: 0, time: Date.now() })
    }
    this.index = next
  }
}
