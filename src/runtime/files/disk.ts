import type { Root } from './paths'

export interface Entry {
  folder: boolean
  /** Bytes; 0 for a folder. */
  size: number
  /** When it was last written, in ms. */
  time: number
}

/** What lies at a path and below it. */
export type Entries = Map<string, Entry>

/**
 * Where the files really are. Paths come in their normal form, checked: what is read exists, what is written
 * has a folder to stand in and isn't one itself.
 */
export interface Disk {
  /** The absolute path of each root; complete once `open` has finished. */
  readonly folders: Record<Root, string>
  open(): Promise<void>
  /** Nothing (undefined) when the phone doesn't let the app look there yet. */
  scan(path: string): Promise<Entries | undefined>
  read(path: string): Promise<Blob>
  write(path: string, data: Blob, append: boolean): Promise<void>
  mkdir(path: string): Promise<void>
  /** Files or whole folders. What stood at `to` stays until the new one is complete. */
  copy(from: string, to: string): Promise<void>
  move(from: string, to: string): Promise<void>
  remove(path: string): Promise<void>
  /** An address that pictures, players and `fetch` accept. */
  url(path: string): string
  /** The path behind such an address. */
  pathOf(address: string): string | undefined
}
