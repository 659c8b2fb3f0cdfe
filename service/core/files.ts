import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { extname, join } from 'node:path'
import { dateText } from './clock.ts'
import type { Clock } from './clock.ts'

type Bytes = Uint8Array | string
/** A file's content. A function creates it when it is first requested, which makes the start faster. */
type Content = Bytes | (() => Bytes)

export interface DiskFile {
  path: string
  size: number
}

/** The files under /uploads. Requests are looked up by address, never used as a path. */
export class Files {
  private readonly entries = new Map<string, DiskFile | { content: Content }>()

  constructor(private readonly clock: Clock) {}

  /** Adds content at a given address, which is returned: `put('/uploads/file/plan.pdf', bytes)`. */
  put(address: string, content: Content): string {
    this.entries.set(address, { content })
    return address
  }

  /** Adds content like an upload, and returns its new address: `add('.zip', bytes)`. */
  add(extension: string, content: Content): string {
    return this.put(this.newAddress(extension), content)
  }

  /** Adds a file from the disk, and returns its address. */
  addFromDisk(file: DiskFile, address = this.newAddress(extname(file.path))): string {
    this.entries.set(address, file)
    return address
  }

  /** Adds all files of a folder: `addFolder('/uploads/video', folder)`. */
  addFolder(address: string, folder: string) {
    for (const name of readdirSync(folder)) {
      const path = join(folder, name)
      this.addFromDisk({ path, size: statSync(path).size }, `${address}/${name}`)
    }
  }

  has(address: string): boolean {
    return this.entries.has(address)
  }

  hasName(name: string): boolean {
    return [...this.entries.keys()].some((address) => address.endsWith(`/${name}`))
  }

  read(address: string): Buffer | undefined {
    const file = this.open(address)
    return file && 'path' in file ? readFileSync(file.path) : file
  }

  /** Like `read`, but doesn't load files that are on the disk, so that they can be streamed. */
  open(address: string): DiskFile | Buffer | undefined {
    const entry = this.entries.get(address)
    if (!entry || 'path' in entry) return entry
    return Buffer.from(typeof entry.content === 'function' ? entry.content() : entry.content)
  }

  private newAddress(extension: string): string {
    const day = dateText(this.clock.now()).replaceAll('-', '')
    return `/uploads/${day}/${randomBytes(12).toString('hex')}${extension}`
  }
}
