/*
 * Creates the `files` object that the app shares, with storage and outlets chosen by
 * `shell.isNative`. The chosen implementations are imported dynamically, so the other platform's
 * code isn't loaded.
 */
import { Files } from './files/files'
import { lateDisk } from './files/late-disk'
import { late } from './late'
import { shell } from './shell'

export type { FileEntry } from './files/catalogue'
export { fileUri, isShellFile, phonePath, plainName, withoutScheme } from './files/paths'

const disk = lateDisk(async () =>
  shell.isNative
    ? (await import('./files/native-disk')).nativeDisk()
    : (await import('./files/browser-disk')).browserDisk(),
)

const outlets = late(async () =>
  shell.isNative
    ? (await import('./files/native-outlets')).nativeOutlets
    : (await import('./files/browser-outlets')).browserOutlets,
)

export const files = new Files(disk, outlets)
