/*
 * Builds the shared `files` object on the phone's disk inside the native shell and on the
 * browser's disk otherwise, with the native disk and both kinds of outlets imported dynamically.
 */
import { late } from '../late'
import { shell } from '../shell'
import { browserDisk } from './browser-disk'
import { Files } from './files'
import { lateDisk } from './late-disk'

export type { FileEntry } from './catalogue'
export { fileUri, isShellFile, phonePath, plainName, withoutScheme } from './paths'

const disk = shell.isNative
  ? lateDisk(async () => (await import('./native-disk')).nativeDisk())
  : browserDisk()

const outlets = late(async () =>
  shell.isNative
    ? (await import('./native-outlets')).nativeOutlets
    : (await import('./browser-outlets')).browserOutlets,
)

export const files = new Files(disk, outlets)
