import { Capacitor } from '@capacitor/core'
import { browserDisk } from './browser-disk'
import { Files } from './files'
import { nativeDisk } from './native-disk'
import { browserOutlets, nativeOutlets } from './outlets'

export type { FileEntry } from './catalogue'
export { fileUri, isShellFile, phonePath, plainName, withoutScheme } from './paths'

export const files = Capacitor.isNativePlatform()
  ? new Files(nativeDisk(), nativeOutlets)
  : new Files(browserDisk(), browserOutlets)
