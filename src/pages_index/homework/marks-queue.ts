import { getFileName } from '@/lib/file'
import { succeeded, type Reply } from '@/lib/http'
import {
  differsFromStored,
  isSettled,
  MARKING,
  marksText,
  setcheckes,
  takeStored,
  type Entry,
  type Picture,
} from './marks'

export interface Carrier {
  /** The student's marks as the service holds them now. */
  stored(entry: Entry): Promise<Entry['checkes']>
  /** The strokes, with a colleague's beneath them, and the picture under both. `deg` is how far it is turned. */
  merge(picture: Picture): Promise<{ layer: Blob; merged: Blob; deg: number }>
  /** Gives the stored file's address. */
  upload(file: Blob, fields: { filename: string; deg?: number }): Promise<string>
  send(entry: Entry, checkes: string | null): Promise<Reply<unknown>>
  /** The service has taken the last of a student's changes. */
  onSaved(entry: Entry): void
}

/** Uploads marked pictures one by one and sends each student's marks, while the teacher goes on. It outlives its page. */
export class MarksQueue {
  private readonly imageQueue = new Set<Entry>()
  /** Students whose marks haven't all arrived. */
  private readonly unsent = new Set<Entry>()
  private chain?: Promise<void>
  private lastRequest: Promise<unknown> = Promise.resolve()

  constructor(private readonly carrier: Carrier) {}

  get isBusy(): boolean {
    return this.chain !== undefined
  }

  get hasUnsent(): boolean {
    return this.unsent.size > 0
  }

  /** Uploads the student's changed pictures and records the marks. What failed before goes again. */
  imageAddQueue(entry: Entry): void {
    this.unsent.add(entry)
    void this.retry()
  }

  /** Resolves when everything has had its try. */
  retry(): Promise<void> {
    for (const entry of this.unsent) this.imageQueue.add(entry)
    if (this.imageQueue.size) this.chain ??= this.run()
    return this.idle()
  }

  async idle(): Promise<void> {
    await this.chain
  }

  /** A request that carries the student's marks. They go in turn, so that an older list can't arrive last. */
  withMarks<Data>(
    entry: Entry,
    request: (checkes: string | null) => Promise<Reply<Data>>,
  ): Promise<Reply<Data>> {
    const turn = this.lastRequest.then(async () => {
      const checkes = marksText(setcheckes(entry))
      const reply = await request(checkes)
      if (succeeded(reply)) entry.checkes = checkes
      return reply
    })
    this.lastRequest = turn.catch(() => undefined)
    return turn
  }

  private async run(): Promise<void> {
    // A set's loop also visits what is added while it runs.
    for (const entry of this.imageQueue) {
      this.imageQueue.delete(entry)
      await this.save(entry).catch(() => undefined)
    }
    this.chain = undefined
  }

  private async save(entry: Entry): Promise<void> {
    takeStored(entry, await this.carrier.stored(entry))
    for (const picture of entry.imageData) await this.imageUpload(picture).catch(() => undefined)
    if (!this.imageQueue.has(entry)) await this.checkUpload(entry)
  }

  /** Keeps `path` when it fails, which keeps the student pending. */
  private async imageUpload(picture: Picture): Promise<void> {
    const { path, url } = picture
    if (!path) return
    const [, name = 'picture'] = getFileName(url) || []
    const { layer, merged, deg } = await this.carrier.merge(picture)
    const check = await this.carrier.upload(layer, { filename: `${name}-1` })
    picture.known.push(check)
    const result = await this.carrier.upload(merged, { filename: `${name}-2`, ...(deg !== 0 && { deg }) })
    // It may have been changed or cleared meanwhile.
    if (picture.path === path) Object.assign(picture, { check, result, path: undefined })
  }

  private async checkUpload(entry: Entry): Promise<void> {
    // A grading on its way may carry the same marks, or older ones.
    await this.lastRequest
    const isNews = differsFromStored(entry)
    if (isNews) {
      const reply = await this.withMarks(entry, (checkes) => this.carrier.send(entry, checkes))
      entry.error = succeeded(reply) ? '' : (reply.msg ?? '')
    }
    if (!isSettled(entry)) return
    this.unsent.delete(entry)
    entry.success = Math.max(entry.success, MARKING.recorded)
    if (isNews) this.carrier.onSaved(entry)
  }
}
