/** The lessons to swipe through, and opening them in the player. */
import type { ComponentPublicInstance } from 'vue'
import { currentMember, isMissing, type Reply } from '@/lib/http'
import { parse, stringify, type Row } from '@/lib/utils'
import type { PageListeners } from '@/runtime/pages/types'
import { reportFailure } from '../failure'
import { rowsIn } from '../stored'
import { playable } from './address'
import { count, findLesson, lessonIdOf, type Lesson, type LessonList } from './record'

/** Load the next page once the current lesson is this close to the end of the list. */
const LOAD_AHEAD = 2

export const isNearEnd = (index: number, list: Lesson[]) => index >= list.length - LOAD_AHEAD

export function pageQuery(page: number, limit: number) {
  const memcode = currentMember()
  return { page, limit, ...(page === 1 && { refresh: 1 }), ...(memcode && { memcode }) }
}

/** The lessons of a swiper, loaded page by page with one request at a time. */
export class Playlist {
  list: Lesson[] = []
  /** Whether the first reply has arrived, even if it held no lessons. */
  inited = false
  hasFailed = false
  /** The number of the last page loaded. */
  private page = 0
  private total = 0
  private params: Row = {}
  private isLoading = false
  private reloads = 0

  constructor(private limit: number) {}

  /** Continues another page's list. `params` is the query that `openPlayer` passed on. */
  resume(params?: string): void {
    const { page, limit, ...others } = parse<Row>(params, {})
    this.page = Number(page) || this.page
    this.limit = Number(limit) || this.limit
    this.total = Number(others.total) || 0
    this.params = others
  }

  /** Empties the list, and ignores any reply that is still to come. */
  reset(): void {
    this.reloads++
    this.list = []
    this.page = this.total = 0
    this.inited = this.isLoading = this.hasFailed = false
  }

  /** Adds a page of rows; page 1 replaces the list. New lessons may have moved a row to the next page, too. */
  setList(rows: Lesson[]): void {
    if (!rows.length) return
    const loaded = this.page > 1 ? this.list : []
    this.list = [...loaded, ...rows.filter((row) => !findLesson(loaded, lessonIdOf(row))).map(playable)]
  }

  /** Loads the next page, and returns the reply's data if there was any. */
  async loadMore<Data extends LessonList>(
    request: (query: Row) => Promise<Reply<Data>>,
  ): Promise<Data | undefined> {
    if (this.isLoading || (this.total && this.list.length >= this.total)) return undefined
    const { reloads } = this
    this.isLoading = true
    this.hasFailed = false
    this.inited = this.list.length > 0
    const reply = await request({ ...this.params, ...pageQuery(this.page + 1, this.limit) })
    if (reloads !== this.reloads) return undefined
    this.isLoading = false
    this.inited = true
    this.hasFailed = reportFailure(reply) && !isMissing(reply)
    if (this.hasFailed || !reply.data) return undefined
    const rows = rowsIn(reply.data.rows)
    this.page++
    this.setList(rows)
    this.total = rows.length ? count(reply.data.total) : this.list.length
    return reply.data
  }
}

interface HandOver {
  act: 'search' | 'hot' | 'lesson' | 'look' | 'collect'
  rows: Lesson[]
  index: number
  /** The query that the list was last loaded with, and its `total`. */
  params: Row
  events?: PageListeners
}

export function openPlayer(
  page: Pick<ComponentPublicInstance, 'go'>,
  { act, rows, index, params, events }: HandOver,
): void {
  const id = lessonIdOf(rows[index] ?? {})
  if (!id || !currentMember()) return
  page.go('player', {
    query: { act, id, index, params: stringify(params) },
    events,
    success: ({ eventChannel }) => eventChannel.emit('play-list', rows),
  })
}
