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
  /** Reads the student's marks as they are stored now. */
  stored(entry: Entry): Promise<Entry['checkes']>
  /** Merges the strokes with those of a colleague, and with the picture. `deg` is the picture's rotation. */
  merge(picture: Picture): Promise<{ layer: Blob; merged: Blob; deg: number }>
  /** Uploads a file, and returns its address. */
  upload(file: Blob, fields: { filename: string; deg?: number }): Promise<string>
  send(entry: Entry, checkes: string | null): Promise<Reply<unknown>>
  /** Copies a student's unsaved marks to the phone's storage, until `forget`. Never rejects. */
  keep(entry: Entry): Promise<unknown>
  forget(entry: Entry): void
  /** Called when all of a student's changes were saved. */
  onSaved(entry: Entry): void
}

/** Uploads marked pictures one at a time and saves the marks, while the teacher continues, even on another page. */
export class MarksQueue {
  private readonly imageQueue = new Set<Entry>()
  /** Students whose marks haven't all been saved. */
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

  /** Uploads a student's changed pictures and saves the marks. Includes those that failed before. */
  imageAddQueue(entry: Entry): void {
    this.unsent.add(entry)
    void this.carrier.keep(entry)
    void this.retry()
  }

  /** Tries again to save everything. Resolves when all students were tried. */
  retry(): Promise<void> {
    for (const entry of this.unsent) this.imageQueue.add(entry)
    if (this.imageQueue.size) this.chain ??= this.run()
    return this.idle()
  }

  async idle(): Promise<void> {
    await this.chain
  }

  /** Sends a request with the student's marks. One at a time, so that an older list can't arrive last. */
  withMarks<Data>(
    entry: Entry,
    request: (checkes: string | null) => Promise<Reply<Data>>,
  ): Promise<Reply<Data>> {
    const turn = this.lastRequest.then(async () => {
      // If the reply gets lost, the addresses of the uploaded strokes will tell whether they were saved.
      if (this.unsent.has(entry)) await this.carrier.keep(entry)
      const checkes = marksText(setcheckes(entry))
      const reply = await request(checkes)
      if (succeeded(reply)) entry.checkes = checkes
      return reply
    })
    this.lastRequest = turn.catch(() => undefined)
    return turn
  }

  private async run(): Promise<void> {
    // Iterating over a set also includes entries added meanwhile.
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

  /** Uploads a picture. If that fails, `path` stays set, so that it is tried again. */
  private async imageUpload(picture: Picture): Promise<void> {
    const { path, url } = picture
    if (!path) return
    const [, name = 'picture'] = getFileName(url) || []
    const { layer, merged, deg } = await this.carrier.merge(picture)
    const check = await this.carrier.upload(layer, { filename: `${name}-1` })
    picture.known.push(check)
    const result = await this.carrier.upload(merged, { filename: `${name}-2`, ...(deg !== 0 && { deg }) })
    // The picture may have been changed or cleared meanwhile.
    if (picture.path === path) Object.assign(picture, { check, result, path: undefined })
  }

  private async checkUpload(entry: Entry): Promise<void> {
    // A grading that is being sent may contain the same marks, or older ones.
    await this.lastRequest
    const isNews = differsFromStored(entry)
    if (isNews) {
      const reply = await this.withMarks(entry, (checkes) => this.carrier.send(entry, checkes))
      entry.error = succeeded(reply) ? '' : (reply.msg ?? '')
    }
    if (!isSettled(entry)) return
    this.unsent.delete(entry)
    this.carrier.forget(entry)
    entry.success = Math.max(entry.success, MARKING.recorded)
    if (isNews) this.carrier.onSaved(entry)
  }
}
