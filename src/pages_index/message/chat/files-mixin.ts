import { defineComponent } from 'vue'
import { choose } from '@/common/dialogs'
import { $base } from '@/config/base'
import { folderOf } from '@/kit/file-open/addresses'
import type FileOpen from '@/kit/file-open/qor-file-open.vue'
import { isLocalPath } from '@/lib/file'
import { getUrls } from '@/lib/html'
import { download, getFileInfo, saveFile } from '@/lib/uniapi'
import { files } from '@/runtime/files'
import { $uStore } from '@/store'
import type { CopyItem } from './copies'
import { getSrc, mediumOf, type ChatItem } from './item'
import { chatReadMixin } from './read-mixin'

const RING_REST = 500

/** The address under which a download is recorded: without the service's or the file host's name. */
function recordKey(url: string): string {
  const host = [$base.baseUrl, $base.cdnUrl].find((start) => url.startsWith(`${start}/`))
  return url.slice(host?.length)
}

/** Opening, viewing and saving what messages hold. */
export const chatFilesMixin = defineComponent({
  mixins: [chatReadMixin],

  data: () => ({ percent: 0 }),

  methods: {
    viewer() {
      return this.$refs.fileopen as InstanceType<typeof FileOpen> | null
    },

    getPoster(item: ChatItem): string {
      return mediumOf(item) === 'video' ? (this.viewer()?.getPoster(getSrc(item)) ?? '') : ''
    },

    async openFile(item: ChatItem) {
      const url = getSrc(item)
      if (!url) return this.$fn.toast('文件不存在')
      const keys = [url, this.getLinkSrc(url)].map(recordKey)
      const copy = isLocalPath(url) ? undefined : this.vuex_down.find((record) => keys.includes(record.url))
      const exists = copy?.path && (await getFileInfo(copy.path).catch(() => undefined))
      if (copy && !exists)
        $uStore(
          'vuex_down',
          this.vuex_down.filter((record) => record.url !== copy.url),
        )
      this.viewer()?.open(url, exists ? copy.path : '')
    },

    /** Records a document that the viewer has downloaded. */
    async download(result: { url?: string; tempFilePath: string }) {
      if (!result.url) return this.$fn.toast('没有下载路径')
      const url = recordKey(result.url)
      const saved = await saveFile(result.tempFilePath, url).catch(() => undefined)
      if (!saved) return
      const record = { url, path: saved.savedFilePath }
      const known = this.vuex_down
      const isKnown = known.some((other) => other.url === url)
      $uStore(
        'vuex_down',
        isKnown ? known.map((other) => (other.url === url ? record : other)) : [record, ...known],
      )
    },

    async openurl(text: string) {
      const urls = getUrls(text)
      const index = urls.length > 1 ? await choose(urls) : 0
      if (index !== undefined && urls[index]) await this.viewer()?.openWeb(urls[index])
    },

    /** Views an entry of the forward list; a text is shown whole. */
    open(entry: CopyItem) {
      if (mediumOf(entry)) this.viewer()?.open(getSrc(entry))
      else void this.$fn.uniapi.modal('转发内容', entry.text, { showCancel: false })
    },

    previewMedia(item: ChatItem) {
      const shown = this.contentArr.filter((row) => ['image', 'video'].includes(mediumOf(row) ?? ''))
      const [urls, current] = [shown.map(getSrc), shown.indexOf(item)]
      if (shown.some((row) => mediumOf(row) === 'video')) void this.viewer()?.previewMedia(urls, current)
      else void this.viewer()?.previewImage(urls, current)
    },

    /** Downloads under the ring; nothing when that fails. */
    async fetchFile(url: string) {
      const options = { filepath: this.vuex_user.download || $base.download, subpath: folderOf(url) }
      const result = await download(url, options, ({ progress }) => void (this.percent = progress)).catch(
        () => undefined,
      )
      this.$later(() => (this.percent = 0), result ? RING_REST : 0)
      return result
    },

    async saveToAlbum(url: string, done: string) {
      const result = await this.fetchFile(url)
      if (result)
        await files.saveToAlbum(result.tempFilePath).then(
          () => this.$fn.toast(done),
          () => undefined,
        )
    },

    saveImage(url: string): Promise<void> {
      return this.saveToAlbum(url, '保存图片到相册')
    },

    saveVideo(url: string): Promise<void> {
      return this.saveToAlbum(url, '保存视频到相册')
    },

    /** Gives the path of the saved copy, or nothing. */
    async saveFile(url: string): Promise<string | undefined> {
      const result = await this.fetchFile(url.replace($base.baseUrl, $base.cdnUrl))
      if (!result || result.path) return result?.path
      return (await saveFile(result.tempFilePath, url).catch(() => undefined))?.savedFilePath
    },
  },
})
