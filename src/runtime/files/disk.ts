import type { Root } from './paths'

export interface Entry {
  folder: boolean
  /** Bytes; 0 for a folder. */
  size: number
  /** When it was last written, in ms. */
  time: number
}

/** The entries at a path and below it. */
export type Entries = Map<string, Entry>

/**
 * Reads and writes the actual files. The caller has normalised the paths and checked that files to read exist, and that
 * files to write have a parent folder and aren't folders.
 */
export interface Disk {
  /** The absolute path of each root, known after `open`. */
  readonly folders: Record<Root, string>
  open(): Promise<void>
  /** Lists a path's entries; undefined while the app has no permission to read them. */
  scan(path: string): Promise<Entries | undefined>
  read(path: string): Promise<Blob>
  write(path: string, data: Blob, append: boolean): Promise<void>
  mkdir(path: string): Promise<void>
  /** Copies a file or folder. An existing one at `to` is only replaced once the copy is complete. */
  copy(from: string, to: string): Promise<void>
  move(from: string, to: string): Promise<void>
  remove(path: string): Promise<void>
  /** An address that pictures, players and `fetch` accept. */
  url(path: string): string
  /** The path that belongs to such an address. */
  pathOf(address: string): string | undefined
}
