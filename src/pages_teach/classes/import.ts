import { random, sort } from '@/lib/arr'
import { succeeded, THROTTLED, type Reply } from '@/lib/http'
import { empty, isRecord, toText, type Row } from '@/lib/utils'

export const ALL_DONE = '导入完成 确认返回'
const FINISHED = '完成上传'
/** In ms. */
const PAUSE = 100
const DONE_DELAY = 1500

export type Workbook = { name: string; path: string; url?: string; percent?: number }

/** The functions that an import needs from its page. */
interface ImportPorts {
  /** Uploads the file and returns its path on the service. Rejects with a reason. */
  upload(path: string, onProgress: (percent: number) => void): Promise<string>
  send(fields: object): Promise<Reply<unknown>>
  wait(ms: number): Promise<void>
  /** Called when everything was imported. */
  onFinished(): void
}

export const failureLine = ({ row, name, error }: Row) =>
  `第${toText(row)}行${toText(name)}：${toText(error)}`

/**
 * Imports an Excel file into a class: uploads it, has it analysed, then imports page by page. Each file has its own
 * run, so late replies to a cancelled one can't affect the next.
 */
export class ImportRun {
  uptext = ''
  upstop = false
  total = 0
  /** The numbers of the pages in the order in which they are sent, and how many are finished. */
  pages: number[] = []
  upindex = 0
  /** Whether the network was lost. `resume` continues from there. */
  isInterrupted = false
  uperror: Row[] = []
  upsucess: Row[] = []

  constructor(
    public fileinfo: Workbook,
    readonly ports: ImportPorts,
  ) {}

  get hasFailed(): boolean {
    return this.uptext.includes('失败')
  }

  /** Whether another file can be chosen. */
  get reable(): boolean {
    return this.upstop || this.hasFailed
  }

  cancel(): void {
    this.stop('取消上传')
  }

  async start(): Promise<void> {
    if (!this.fileinfo.url) await this.upload()
    if (!this.upstop && !this.total) await this.analyse()
    if (!this.upstop) await this.importPages()
  }

  async resume(): Promise<void> {
    this.isInterrupted = false
    this.upstop = false
    await this.start()
  }

  stop(text: string): void {
    this.uptext = text
    this.upstop = true
  }

  async upload(): Promise<void> {
    this.uptext = '上传文件中...'
    try {
      this.fileinfo.url = await this.ports.upload(this.fileinfo.path, (percent) => {
        this.fileinfo.percent = percent
        this.uptext = `上传文件(${percent}%)`
      })
      this.uptext = '上传文件完成'
    } catch (reason) {
      this.stop(`失败:${typeof reason === 'string' ? reason : '上传失败'}`)
    }
  }

  /** Sends a request, and repeats it if the service is busy. Returns undefined if the import was cancelled. */
  async request(fields: object): Promise<Reply<unknown> | undefined> {
    while (!this.upstop) {
      const reply = await this.ports.send({ ...this.fileinfo, ...fields })
      if (reply.statusCode !== THROTTLED) {
        this.isInterrupted = !this.upstop && (reply.isLost ?? empty(reply))
        return this.upstop ? undefined : reply
      }
      await this.ports.wait(PAUSE)
    }
    return undefined
  }

  async analyse(): Promise<void> {
    if (!this.fileinfo.url) return this.stop('失败：未上传文件')
    this.uptext = '上传文件分析中...'
    const reply = await this.request({ act: 'check' })
    if (!reply) return
    if (!succeeded(reply)) return this.stop(`失败：${reply.msg || '无法分析上传文件'}`)
    if (empty(reply.data)) return this.stop('失败：没有导入的数据')
    this.total = Number(reply.data)
    this.pages = random(`1-${this.total}`)
    this.uptext = '文件导入中,请稍候...'
  }

  async importPages(): Promise<void> {
    const { pages } = this
    if (!pages.length) return this.stop('失败：无法上传')
    for (; this.upindex < pages.length; this.upindex++) {
      await this.ports.wait(PAUSE)
      if (this.upstop) return
      this.uptext = `${FINISHED}(${this.upindex + 1}/${this.total})`
      const page = pages.slice(this.upindex).join()
      const reply = await this.request({ act: 'upload', page, index: pages[this.upindex] })
      if (!reply) return
      if (this.isInterrupted)
        return this.stop(`失败：网络中断，已导入${this.upsucess.length}/${this.total}名学生`)
      const result: unknown = reply.msg
      if (!isRecord(result) || empty(result)) return this.endWith(result)
      const { data, ...line } = result
      if (succeeded(reply)) this.upsucess.push({ ...line, data: reply.data })
      // One corrects the file from top to bottom, but the pages come in any order.
      else this.uperror = sort([...this.uperror, { ...line, ...(isRecord(data) && data) }], 'row')
    }
    this.stop(this.tally())
  }

  tally(): string {
    return `${FINISHED}(${this.uperror.length ? this.upsucess.length : this.total}/${this.total})`
  }

  /** Ends the import, as the service's reply isn't the result of a page. */
  async endWith(message: unknown): Promise<void> {
    if (empty(message)) return this.stop('失败：无法上传')
    if (typeof message !== 'string') return this.stop('失败：非法上传')
    this.uptext = message
    if (message !== FINISHED) return
    this.ports.onFinished()
    this.stop(this.tally())
    await this.ports.wait(DONE_DELAY)
    this.uptext = ALL_DONE
  }
}
