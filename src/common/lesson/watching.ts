/** Reporting which lessons a member has watched, and how far. */
import { api } from '@/lib/api'
import { currentMember } from '@/lib/http'
import { empty, toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { sameId } from '../list'
import { hasData } from './author'
import { count, findLesson, lessonIdOf, type Lesson } from './record'

/** A lesson counts as watched once it has played past this many seconds. */
const WATCHED_AFTER = 3

/** How far a lesson was watched: `looktime` of `total`, in whole seconds. */
interface Progress {
  lesson_id: Loose
  looktime: number
  total: number
}

/** Reports to the service how far the lessons of a list were watched. */
export class WatchRecords {
  /** The lesson being watched, with its progress. */
  private videonew?: Progress
  private hasCounted = false
  /** Lessons whose first report has no reply yet, each with newer progress to send afterwards. */
  private readonly waiting = new Map<string, Progress | undefined>()

  constructor(private readonly list: () => Lesson[]) {}

  start(lesson: Lesson): void {
    const lesson_id = lessonIdOf(lesson)
    if (sameId(lesson_id, this.videonew?.lesson_id)) return
    this.report()
    this.videonew = { lesson_id, looktime: 0, total: 0 }
    this.hasCounted = false
  }

  advance(position: number, duration: number): void {
    if (!this.videonew) return
    const total = Number.isFinite(duration) ? Math.ceil(duration) : 0
    this.videonew = { ...this.videonew, looktime: Math.ceil(position), total }
    if (this.hasCounted || position <= WATCHED_AFTER) return
    this.hasCounted = true
    if (empty(findLesson(this.list(), this.videonew.lesson_id)?.lookid)) this.report()
  }

  /** Reports how far the current lesson was watched. */
  report(): void {
    const { videonew } = this
    const entry = findLesson(this.list(), videonew?.lesson_id)
    if (entry && videonew?.looktime && videonew.total) void this.send(videonew, entry.lookid)
  }

  private async send(progress: Progress, lookid?: Loose): Promise<void> {
    const memcode = currentMember()
    const key = toText(progress.lesson_id)
    if (!memcode) return
    if (this.waiting.has(key)) return void this.waiting.set(key, progress)
    if (!empty(lookid)) return void api.lessonLookUpdate({ id: lookid, ...progress, memcode })

    this.waiting.set(key, undefined)
    const reply = await api.lessonLookAdd<Loose>({ ...progress, memcode })
    const latest = this.waiting.get(key)
    this.waiting.delete(key)
    if (memcode !== currentMember()) return
    const added = hasData(reply) ? reply.data : undefined
    // If the list was reloaded meanwhile, the lesson's count already includes this view.
    const entry = findLesson(this.list(), key)
    if (added && entry && empty(entry.lookid))
      Object.assign(entry, { lookid: added, looknum: count(entry.looknum) + 1 })
    if (latest) await this.send(latest, added)
  }
}
