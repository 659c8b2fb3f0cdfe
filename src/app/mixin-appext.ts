import { late } from '@/runtime/late'
import type { ShortcutItem } from '@/runtime/shortcuts'
import type { SharedFile } from '@/store'
import { appService } from './app'

interface AppExtras {
  initDir(): Promise<void>
  /** The file that another app shared into this one; it stays until `removeSchemes`. */
  registerSchemes(): Promise<SharedFile | undefined>
  /** Files it with the others and offers it to the page that can take it. */
  _receiveFile(): Promise<void>
  copySchemes(record: SharedFile): Promise<SharedFile>
  removeSchemes(): Promise<void>
  /** The system's share sheet for a file (the first of a list), or with "text" for a text or a web address. */
  shareFile(target?: string | string[], kind?: string, options?: { title?: string }): Promise<void>
  /** Replaces the shortcuts; none removes them all. False where that failed. */
  Shortcut(items?: ShortcutItem[]): Promise<boolean>
  /** Hands on the path of the shortcut that the app was opened with, once. */
  checkArguments(callback: (path: string) => void): Promise<void>
  /** Adds lines to the log of the day. */
  writeLog(lines?: unknown, rewrite?: boolean, name?: string, folder?: string): Promise<unknown>
}

declare module './app' {
  interface App extends AppExtras {}
}

// All of them answer later anyway, so they are fetched with the first call.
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
