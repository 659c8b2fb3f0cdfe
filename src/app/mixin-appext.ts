import type { SharedFile } from '@/store'

export type ShareType = 'text' | 'image' | 'video' | 'file'

export interface ShareOptions {
  title?: string
  type?: ShareType
  href?: string
  summary?: string
  path?: string
  imageUrl?: string
  videoPaths?: string[]
  filePaths?: string[]
}

/** An entry of the menu that the app's icon shows on a long press. */
export interface ShortcutItem {
  id: string
  title: string
  shortLabel?: string
  icon?: string
  path: string
  method?: string
}

export interface AppExtras {
  initDir(): void
  /** The file that another app shared into this one; it stays until `removeSchemes`. */
  registerSchemes(): Promise<SharedFile | undefined>
  copySchemes(record: SharedFile): Promise<SharedFile>
  removeSchemes(): Promise<void>
  /** The system's share sheet for a file, or with "text" for a text or a web address. */
  shareFile(target?: string | string[], kind?: string, options?: ShareOptions): Promise<void>
  /** Replaces the shortcuts; none removes them all. False where that failed. */
  Shortcut(items?: ShortcutItem[]): Promise<boolean>
  /** Hands on the path of the shortcut that the app was opened with, once. */
  checkArguments(callback: (path: string) => void): void
  /** Adds lines to the log of the day. */
  writeLog(lines?: unknown, rewrite?: boolean, name?: string, folder?: string): Promise<void>
}

declare module './app' {
  interface App extends AppExtras {}
}
