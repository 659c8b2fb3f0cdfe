import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { extname, join } from 'node:path'
import { dateText } from './clock.ts'
import type { Clock } from './clock.ts'

type Bytes = Uint8Array | string
/** A function makes the content when it is asked for, which keeps the seed quick. */
type Content = Bytes | (() => Bytes)

export interface DiskFile {
  path: string
  size: number
}

/** What is served under /uploads. Addresses are looked up, never joined to a path. */
export class Files {
  private readonly entries = new Map<string, DiskFile | { content: Content }>()

  constructor(private readonly clock: Clock) {}

  /** Serves content at an address of one's choice, and returns it: `put('/uploads/file/plan.pdf', bytes)`. */
  put(address: string, content: Content): string {
    this.entries.set(address, { content })
    return address
  }

  /** Stores content as an upload would be stored, and returns its new address: `add('.zip', bytes)`. */
  add(extension: string, content: Content): string {
    return this.put(this.newAddress(extension), content)
  }

  /** Takes in a file that lies on disk, and returns its address. */
  addFromDisk(file: DiskFile, address = this.newAddress(extname(file.path))): string {
    this.entries.set(address, file)
    return address
  }

  /** Serves each file of a folder: `addFolder('/uploads/video', folder)`. */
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

  /** Like `read`, but leaves a file on disk there, to be streamed. */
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
