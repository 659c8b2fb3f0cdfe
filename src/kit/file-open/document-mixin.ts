import { defineComponent } from 'vue'
import { cancelDownload, download, type DownloadFailure } from '@/lib/download'
import { openDocument, toast } from '@/lib/uniapi'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { extensionOf } from '../imgconvert/convert'
import { homeAddress, placeOf } from './addresses'
import { viewerProps } from './properties'

export type Kind = 'image' | 'audio' | 'video' | 'document'

/** Called with a download's progress, or with what is shown. */
export type Follow = (record: object) => unknown

/** In ms. How long the full progress ring stays visible. */
const RING_REST = 300
const DOWNLOAD_REST = 500

/** Downloads documents, with a progress ring, and shows them. */
export const documentMixin = defineComponent({
  props: viewerProps,
  emits: ['progress', 'download', 'document', 'end'],
  data: () => ({
    /** The kind of file that is shown; '' if there is none. */
    filetype: '' as Kind | 'audios' | 'media' | '',
    url: '',
    /** The name under which a document is stored. */
    filename: '',
    /** Its path on the phone. */
    path: '',
    percent: 0,
    showprogress: true,
    /** The path of the PDF that is shown in the app. */
    pdf: '',
    ringId: `qor-file-open-${Date.now()}`,
    /** Counts downloads, so that a cancelled one has no further effect. */
    task: 0,
    isCdnLost: false,
  }),
  computed: {
    isLoading(): boolean {
      return this.filetype === 'document' && !this.pdf
    },
  },
  beforeUnmount() {
    this.giveUp()
  },
  methods: {
    /** Opens a remote file. `address` is as given, and `url` is where it should be. */
    openRemote(address: string, url: string, follow?: Follow, filename = ''): void {
      if (this.percent > 0 && this.percent < 100) return toast('等待下载完成')
      const home = homeAddress(address, this.domain ?? '', this.cdn ?? '')
      Object.assign(this, { url, filename, pdf: '', filetype: 'document' })
      void this.fetchFile(this.isCdnLost ? home : url, home, follow)
    },
    async fetchFile(url: string, home: string, follow?: Follow): Promise<void> {
      const task = ++this.task
      if (this.downloadtip) feedback.loading({ title: '正在下载,请稍等', mask: true })
      Object.assign(this, { percent: 1, showprogress: !this.downloadtip && !follow })
      const failure = await this.handOver(task, url, follow).catch((failure: DownloadFailure) => failure)
      if (task !== this.task) return
      if (failure && url !== home) {
        this.isCdnLost = true
        return this.fetchFile(home, home, follow)
      }
      if (this.downloadtip) feedback.hideLoading()
      if (failure) {
        this.showprogress = false
        toast(failure.message)
      }
      this.rest(task, DOWNLOAD_REST)
    },
    async handOver(task: number, url: string, follow?: Follow): Promise<void> {
      const options = { filepath: true, ...placeOf(url, this.filename), tag: this.ringId } as const
      const result = await download(url, options, (record) => {
        if (task !== this.task) return false
        if (record.progress <= this.percent) return
        this.percent = record.progress
        this.$emit('progress', { ...record, url })
        follow?.(record)
      })
      if (task !== this.task) return
      this.path = result.path || result.tempFilePath
      this.$emit('download', { ...result, url })
      await this.$nextTick()
      await this.showDocument(result.tempFilePath)
    },
    /** Opens a document in another app if this one can't display it. A browser saves it. */
    async showDocument(path: string): Promise<void> {
      const fileType = extensionOf(path)
      try {
        if (fileType === 'pdf') Object.assign(this, { pdf: path, filetype: 'document' })
        else await openDocument(path, undefined, { fileType })
        this.$emit('document', path)
      } catch {
        toast('不支持该文件打开')
      }
    },
    async endRing(isDone: boolean): Promise<void> {
      const { task } = this
      await this.$nextTick()
      this.$emit('end', isDone)
      this.rest(task, RING_REST)
    },
    /** Hides the progress ring, unless another download has started. */
    rest(task: number, delay: number) {
      clock.setTimeout(() => {
        if (task !== this.task) return
        if (this.isLoading) this.filetype = ''
        this.percent = 0
      }, delay)
    },
    giveUp() {
      if (!this.percent) return
      this.task++
      this.percent = 0
      cancelDownload(this.ringId)
      if (this.downloadtip) feedback.hideLoading()
    },
  },
})
