import { nextTick } from 'vue'
import { writeFile } from '@/bluetooth/io'
import { $base } from '@/config/base'
import { api } from '@/lib/api/start-up'
import { copyPath, getFileName, isFileType, makeDir, toAbsolutePath, toAliasPath } from '@/lib/file'
import { succeeded } from '@/lib/http'
import { $native } from '@/lib/native'
import { sort } from '@/lib/rows'
import { date } from '@/lib/time'
import { getSystem, toast } from '@/lib/uniapi'
import { empty, parse, stringify } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { files, plainName } from '@/runtime/files'
import { fileReceiver } from '@/runtime/incoming'
import { pages } from '@/runtime/pages'
import { shareText } from '@/runtime/share'
import { launcherShortcuts, type ShortcutItem } from '@/runtime/shortcuts'
import { $uStore, state, type Open, type SharedFile, type UserInfo } from '@/store'
import type { App } from './app'
import { listOf } from './user-record'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Another app has shared a file with this one. */
    'repost-message': [file: SharedFile]
  }
}

const FIRST_ANDROID_WITH_SHORTCUTS = 25
const CONTACTS = '/pages/contact/index'
/** In ms. How long a web address may take to answer. */
const PATIENCE = 10000

/** The file's name. It comes from another app, so any path is removed. */
function nameOf(fileName: string, filePath: string): string {
  const last = fileName.replace(/^.*(%2F|\/)/i, '')
  const [, , , inPath] = getFileName(filePath) || []
  return plainName(filePath.includes(last) ? last : inPath || last)
}

function isOfferedTo(route: string): boolean {
  return $base.shares.some((share) => route.startsWith(share))
}

/** Adds the file to the stored list, newest first. If it is already there, only its time changes. */
function filed(file: SharedFile): SharedFile[] {
  const list = parse<SharedFile[]>(state.vuex_repost, [])
  const known = list.find(({ filePath }) => filePath === file.filePath)
  const others = list.filter((other) => other !== known)
  // If it is a new file, drop the address of the earlier one's upload, or that file would be sent again.
  const isSame = known && known.source === file.source
  return sort([isSame ? { ...known, createTime: file.createTime } : file, ...others], 'createTime', 'desc')
}

export async function initDir(): Promise<void> {
  await Promise.allSettled([$base.third, $base.download].map((folder) => makeDir(folder)))
}

export async function registerSchemes(this: App): Promise<SharedFile | undefined> {
  const { fileName = '', filePath = '', isLink } = await fileReceiver.pending()
  if (isLink || `${filePath}${fileName}`.includes('?displayName=')) {
    // Forget it, as no page accepts it, and the message would appear at each return to the app.
    fileReceiver.clear()
    throw '请直接分享文件'
  }
  if (!fileName) return undefined
  const hideLoading = feedback.loading({ title: '请稍候...', mask: true, ofApp: true })
  try {
    const name = nameOf(fileName, filePath)
    if (!name) return undefined
    const record: SharedFile = {
      fileName: name,
      name,
      filePath,
      path: toAliasPath(filePath),
      type: isFileType(filePath) || '',
      createTime: Math.round(clock.now() / 1000),
      source: filePath,
    }
    return await this.copySchemes(record).catch(() => record)
  } finally {
    hideLoading()
  }
}

export async function _receiveFile(this: App): Promise<void> {
  const file = await this.registerSchemes().catch(toast)
  if (!file) return
  const list = filed(file)
  $uStore('vuex_repost', list)
  if (list[0]?.filePath !== file.filePath) return
  if (isOfferedTo(state.vuex_device.route)) pages.uncover()
  else await pages.switchTab({ url: CONTACTS })
  events.emit('repost-message', file)
}

export async function copySchemes(record: SharedFile): Promise<SharedFile> {
  if (!getSystem('android') || !(await $native.offerPermission('storage'))) return record
  await makeDir($base.third)
  const copy = await copyPath(record.path, $base.third, record.fileName, true)
  return { ...record, filePath: toAbsolutePath(copy.path) || copy.path, path: copy.path }
}

export async function removeSchemes(): Promise<void> {
  fileReceiver.clear()
}

export async function shareFile(
  target: string | string[] = '',
  kind = 'file',
  { title = '分享到' }: { title?: string } = {},
): Promise<void> {
  const [first = ''] = [target].flat()
  if (!first) throw 'path is empty'
  if (kind !== 'text') return files.share(first, title)
  await shareText(/^https?:/.test(first) ? { url: first } : { text: first }, title)
}

export async function Shortcut(items: ShortcutItem[] = []): Promise<boolean> {
  if (device.facts().osAndroidAPILevel < FIRST_ANDROID_WITH_SHORTCUTS) return false
  return launcherShortcuts.set(items).then(
    () => true,
    () => false,
  )
}

export async function checkArguments(callback: (path: string) => void): Promise<void> {
  const path = await launcherShortcuts.takeLaunched().catch(() => undefined)
  if (!path) return
  await nextTick()
  callback(path)
}

const dayOf = (time: unknown) => date('yy-mm-dd', time)

/** Updates the member's current school year and semester, the defaults in forms: a session may last for months. */
export async function renewTerm({ uniquecode, school_id }: UserInfo): Promise<void> {
  const reply = await api.semesterIndex<Open>({ school_id, flag: 'semester' })
  const { userInfo } = state.vuex_user
  if (!succeeded(reply) || !reply.data || userInfo?.uniquecode !== uniquecode) return
  const today = date('yy-mm-dd')
  const isCurrent = ({ starttime, endtime }: Open) => dayOf(starttime) <= today && today <= dayOf(endtime)
  const { year, semester } = listOf(reply.data.rows).find(isCurrent) ?? reply.data
  if (year) $uStore('vuex_user.userInfo', { ...userInfo, year, semester: Number(semester) || 0 })
}

export async function writeLog(
  lines: unknown = [],
  rewrite = false,
  name = '',
  folder = '',
): Promise<unknown> {
  if (empty(lines)) throw 'empty logs'
  const list = Array.isArray(lines) ? lines : [lines]
  const text = `\n${list.map(stringify).join('\n')}`
  return writeFile(folder, name || `${date('yymmdd')}.log`, text, rewrite)
}

/** Resolves if the address answers, or if it only takes too long. */
export async function findAnswer(url: string): Promise<Response | undefined> {
  try {
    // With `no-cors`, any host can be asked, as long as the reply isn't read.
    return await fetch(url, { method: 'HEAD', mode: 'no-cors', signal: AbortSignal.timeout(PATIENCE) })
  } catch (error) {
    const { name, message } = error as Error
    if (name === 'TimeoutError') return undefined
    throw { errMsg: `request:fail ${message}` }
  }
}
