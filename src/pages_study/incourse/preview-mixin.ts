import { defineComponent } from 'vue'
import { openFile } from '@/common/files'
import { currentMember, succeeded } from '@/lib/http'
import { device } from '@/runtime/device'
import { getTypeExtenSion } from '../entry'
import { faultReport } from './fault-report'
import type { ShownDocument } from './outline'

const PREVIEW = '点击预览'
const CONVERTING = '请稍等，正在加载...'

/** Shows a document as a PDF, converted once by the service. The page needs a `qor-file-open`. */
export const previewMixin = defineComponent({
  data: () => ({ btnText: PREVIEW }),
  methods: {
    openFile,

    async check_view(document: ShownDocument) {
      const address = document.entry.pdf?.[document.position] ?? document.url
      // iOS can display Office documents itself, but a web page can't ask it to.
      if (device.isNative && device.facts().osName === 'ios')
        return this.openFile({ url: address, name: document.name })
      if (this.btnText === CONVERTING) return this.$fn.toast(CONVERTING)
      const pdf = getTypeExtenSion(address).toLowerCase() === 'pdf' ? address : await this.convert(document)
      if (pdf && !this.$.isUnmounted) this.openPDF(pdf, document.name)
    },

    async convert({ url, entry, position }: ShownDocument): Promise<string | undefined> {
      this.btnText = CONVERTING
      const reply = await this.$fn.api.baseConvert<string>({ url, memcode: currentMember() })
      this.btnText = PREVIEW
      if (succeeded(reply) && reply.data) {
        entry.pdf ??= []
        entry.pdf[position] = reply.data
        return reply.data
      }
      if (reply.msg === '转换失败') return void this.$fn.toast('上传源文件损坏')
      this.$fn.toast(reply.msg)
      void this.$fn.api.addBug(faultReport(reply.msg, url))
      return undefined
    },

    openPDF(address: string, title: string) {
      const isAndroid = device.facts().osName === 'android'
      const viewer = isAndroid ? '/pages/platform/pdfviewer' : '/pages_study/incourse/pdfviewer'
      this.go(viewer, { query: { title, url: this.getLinkSrc(address) } })
    },
  },
})
