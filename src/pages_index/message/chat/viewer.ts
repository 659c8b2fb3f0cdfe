/** Opens, saves and shares the files in messages. */
import { shallowReactive } from 'vue'
import { choose } from '@/common/dialogs'
import { $base } from '@/config/base'
import { placeOf, posterOf } from '@/kit/file-open/addresses'
import type FileOpen from '@/kit/file-open/qor-file-open.vue'
import { isLocalPath } from '@/lib/file'
import { getUrls } from '@/lib/html'
import { $native } from '@/lib/native'
import { download, getFileInfo, modal, saveFile, toast } from '@/lib/uniapi'
import { clock } from '@/runtime/clock'
import { files } from '@/runtime/files'
import { $uStore, state } from '@/store'
import type { Chat } from './chat'
import { shareFailureText, shownText, type CopyItem } from './copies'
import { getFileinfo, getSrc, isNotice, mediumOf, type ChatItem } from './item'

const RING_REST = 500
const STORAGE_REASON = '用于文件保存到本地存储，方便转发或分享'

/** The address under which a download is stored, without its host. */
function recordKey(url: string): string {
  const host = [$base.baseUrl, $base.cdnUrl].find((start) => url.startsWith(`${start}/`))
  return url.slice(host?.length)
}

async function isAllowed(kind: string, reason: string): Promise<boolean> {
  return (await $native.judgePermission(kind, null, reason)).code === 1
}

export class Viewer {
  /** How much of a file was saved, in percent. */
  percent = 0

  constructor(
    readonly chat: Chat,
    /** Returns the page's `qor-file-open`. */
    readonly opener: () => InstanceType<typeof FileOpen> | null,
  ) {
    return shallowReactive(this)
  }

  private linkOf(item: ChatItem): string {
    return this.chat.app.getLinkSrc(getSrc(item))
  }

  getPoster(item: ChatItem): string {
    return mediumOf(item) === 'video' ? posterOf(getSrc(item)) : ''
  }

  async openFile(item: ChatItem): Promise<void> {
    const { url, name } = getFileinfo(item)
    if (!url) return toast('文件不存在')
    const keys = [url, this.linkOf(item)].map(recordKey)
    const copy = isLocalPath(url) ? undefined : state.vuex_down.find((record) => keys.includes(record.url))
    const exists = copy?.path && (await getFileInfo(copy.path).catch(() => undefined))
    if (copy && !exists)
      $uStore(
        'vuex_down',
        state.vuex_down.filter((record) => record.url !== copy.url),
      )
    this.opener()?.open({ url, name, path: exists ? copy.path : '' })
  }

  /** Remembers a document that was downloaded for viewing. */
  async keep(result: { url?: string; tempFilePath: string }): Promise<void> {
    if (!result.url) return toast('没有下载路径')
    const url = recordKey(result.url)
    const saved = await saveFile(result.tempFilePath, url).catch(() => undefined)
    if (!saved) return
    const record = { url, path: saved.savedFilePath }
    const known = state.vuex_down
    const isKnown = known.some((other) => other.url === url)
    $uStore(
      'vuex_down',
      isKnown ? known.map((other) => (other.url === url ? record : other)) : [record, ...known],
    )
  }

  async openLink(text: string): Promise<void> {
    const urls = getUrls(text)
    const index = urls.length > 1 ? await choose(urls) : 0
    if (index !== undefined && urls[index]) await this.opener()?.openWeb(urls[index])
  }

  /** Opens an entry of the list of messages to forward. Texts are shown completely. */
  openCopy(entry: CopyItem): void {
    if (mediumOf(entry)) this.opener()?.open(getFileinfo(entry))
    else void modal('转发内容', shownText(entry), { showCancel: false })
  }

  /** Opens a picture or video, together with the others in the conversation. */
  preview(item: ChatItem): void {
    const shown = this.chat.contentArr.filter((row) => ['image', 'video'].includes(mediumOf(row) ?? ''))
    const [urls, current] = [shown.map(getSrc), shown.indexOf(item)]
    if (shown.some((row) => mediumOf(row) === 'video')) void this.opener()?.previewMedia(urls, current)
    else void this.opener()?.previewImage(urls, current)
  }

  async save(item: ChatItem): Promise<void> {
    const url = this.linkOf(item)
    const medium = isNotice(item) ? 'file' : mediumOf(item)
    if (medium === 'image') {
      if (await isAllowed('album', '用于聊天保存图片到相册')) await this.saveToAlbum(url, '保存图片到相册')
    } else if (medium === 'video') {
      if (await isAllowed('album', '用于聊天保存视频到相册')) await this.saveToAlbum(url, '保存视频到相册')
    } else if (await isAllowed('storage', STORAGE_REASON)) {
      const path = await this.saveFile(item)
      if (path) toast(`保存路径:${path}`)
    }
  }

  async share(item: ChatItem): Promise<void> {
    if (!(await isAllowed('storage', STORAGE_REASON))) return
    const path = await this.saveFile(item)
    if (!path) return toast('转发失败')
    await this.chat.app
      .shareFile($native.File.getFileLocalURL(path))
      .catch((failure: unknown) => toast(shareFailureText(failure)))
  }

  /** Downloads a file, showing its progress. Returns undefined if that fails. */
  private async fetchFile(url: string, name?: string) {
    const options = { filepath: state.vuex_user.download || $base.download, ...placeOf(url, name) }
    const result = await download(url, options, ({ progress }) => void (this.percent = progress)).catch(
      () => undefined,
    )
    clock.setTimeout(() => (this.percent = 0), result ? RING_REST : 0)
    return result
  }

  private async saveToAlbum(url: string, done: string): Promise<void> {
    const result = await this.fetchFile(url)
    if (result)
      await files.saveToAlbum(result.tempFilePath).then(
        () => toast(done),
        () => undefined,
      )
  }

  /** Saves a file, and returns its path; undefined if that fails. */
  private async saveFile(item: ChatItem): Promise<string | undefined> {
    const url = this.linkOf(item)
    const name = mediumOf(item) === 'file' ? getFileinfo(item).name : ''
    const result = await this.fetchFile(url.replace($base.baseUrl, $base.cdnUrl), name)
    if (!result || result.path) return result?.path
    return (await saveFile(result.tempFilePath, url).catch(() => undefined))?.savedFilePath
  }
}
