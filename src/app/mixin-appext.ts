import { nextTick } from 'vue'
import { writeFile } from '@/bluetooth/files'
import { $base } from '@/config/base'
import { copyPath, getFileName, isFileType, makeDir, toAbsolutePath, toAliasPath } from '@/lib/file'
import { sort } from '@/lib/arr'
import { date } from '@/lib/time'
import { getSystem, loading, toast } from '@/lib/uniapi'
import { empty, parse, stringify } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { files, plainName } from '@/runtime/files'
import { pages } from '@/runtime/pages'
import { plugins } from '@/runtime/plugins'
import { shareText } from '@/runtime/share'
import { $uStore, state, type SharedFile } from '@/store'
import { appService } from './app'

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

const FIRST_ANDROID_WITH_SHORTCUTS = 25
const CONTACTS = '/pages/contact/index'

/** Its name comes from another app, so it names a file and no folder. */
function nameOf(fileName: string, filePath: string): string {
  const last = fileName.replace(/^.*(%2F|\/)/i, '')
  const [, , , inPath] = getFileName(filePath) || []
  return plainName(filePath.includes(last) ? last : inPath || last)
}

function isOfferedTo(route: string): boolean {
  return $base.shares.some((share) => route.startsWith(share))
}

/** The stored list with the file at its place; one that was shared before takes the new time. */
function filed(file: SharedFile): SharedFile[] {
  const others = parse<SharedFile[]>(state.vuex_repost, [])
  const known = others.find(({ filePath }) => filePath === file.filePath)
  if (known) known.createTime = file.createTime
  return sort(known ? others : [file, ...others], 'createTime', 'desc')
}

export default appService<AppExtras>({
  methods: {
    initDir() {
      for (const folder of [$base.third, $base.download]) void makeDir(folder).catch(() => undefined)
    },

    async registerSchemes() {
      const shared = await plugins.fileReceiver()?.pending()
      const { fileName = '', filePath = '' } = shared ?? {}
      if (!fileName) return undefined
      void loading('请稍候...')
      try {
        // A link to another app's content, and no file.
        if (`${filePath}${fileName}`.includes('?displayName=')) throw '请直接分享文件'
        const name = nameOf(fileName, filePath)
        if (!name) return undefined
        const record: SharedFile = {
          fileName: name,
          name,
          filePath,
          path: toAliasPath(filePath),
          type: isFileType(filePath) || '',
          createTime: Math.round(clock.now() / 1000),
        }
        return await this.copySchemes(record).catch(() => record)
      } finally {
        feedback.hideLoading()
      }
    },

    async _receiveFile() {
      const file = await this.registerSchemes().catch(toast)
      if (!file) return
      const list = filed(file)
      $uStore('vuex_repost', list)
      if (list[0]?.filePath !== file.filePath) return
      if (!isOfferedTo(state.vuex_device.route)) await pages.switchTab({ url: CONTACTS })
      events.emit('repost-message', file)
    },

    async copySchemes(record) {
      if (!getSystem('android')) return record
      await makeDir($base.third)
      const copy = await copyPath(record.path, $base.third, record.fileName, true)
      return { ...record, filePath: toAbsolutePath(copy.path) || copy.path, path: copy.path }
    },

    async removeSchemes() {
      await plugins.fileReceiver()?.clear()
    },

    async shareFile(target = '', kind = 'file', { title = '分享到' } = {}) {
      const [first = ''] = [target].flat()
      if (!first) throw 'path is empty'
      if (kind !== 'text') return files.share(first)
      await shareText(/^https?:/.test(first) ? { title, url: first } : { title, text: first })
    },

    async Shortcut(items = []) {
      const launcher = plugins.launcherShortcuts()
      if (!launcher || device.facts().osAndroidAPILevel < FIRST_ANDROID_WITH_SHORTCUTS) return false
      return launcher.set({ items }).then(
        () => true,
        () => false,
      )
    },

    async checkArguments(callback) {
      const { path } = (await plugins.launcherShortcuts()?.takeLaunched()) ?? {}
      if (!path) return
      await nextTick()
      callback(path)
    },

    async writeLog(lines = [], rewrite = false, name = '', folder = '') {
      if (empty(lines)) throw 'empty logs'
      const list = Array.isArray(lines) ? lines : [lines]
      const text = `\n${list.map(stringify).join('\n')}`
      return writeFile(folder, name || `${date('yymmdd')}.log`, text, rewrite)
    },
  },
})
