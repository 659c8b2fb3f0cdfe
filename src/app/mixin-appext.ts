import { late } from '@/runtime/late'
import type { ShortcutItem } from '@/runtime/shortcuts'
import type { SharedFile } from '@/store'
import { appService } from './app'

interface AppExtras {
  initDir(): Promise<void>
  /** Takes the file that another app has shared. It is kept until `removeSchemes`. */
  registerSchemes(): Promise<SharedFile | undefined>
  /** Adds the file to the list of shared files, and offers it to a page that accepts it. */
  _receiveFile(): Promise<void>
  copySchemes(record: SharedFile): Promise<SharedFile>
  removeSchemes(): Promise<void>
  /** Opens the system's share sheet for a file (the first of a list), or with "text" for a text or web address. */
  shareFile(target?: string | string[], kind?: string, options?: { title?: string }): Promise<void>
  /** Replaces the app icon's shortcuts; without items, removes them. Returns false if that failed. */
  Shortcut(items?: ShortcutItem[]): Promise<boolean>
  /** Passes on the path of the shortcut that the app was opened with, only once. */
  checkArguments(callback: (path: string) => void): Promise<void>
  /** Adds lines to today's log. */
  writeLog(lines?: unknown, rewrite?: boolean, name?: string, folder?: string): Promise<unknown>
}

declare module './app' {
  interface App extends AppExtras {}
}

// These are asynchronous anyway, so their code is loaded on the first call.
const {
  initDir,
  registerSchemes,
  _receiveFile,
  copySchemes,
  removeSchemes,
  shareFile,
  Shortcut,
  checkArguments,
  writeLog,
} = late(() => import('./extras'))

export default appService<AppExtras>({
  methods: {
    initDir,
    registerSchemes,
    _receiveFile,
    copySchemes,
    removeSchemes,
    shareFile,
    Shortcut,
    checkArguments,
    writeLog,
  },
})
