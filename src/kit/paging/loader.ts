import { reactive, toRaw } from 'vue'
import { idOf, onlyNew } from './keys'

interface Answer<Row> {
  rows: Row[]
  /** Whether another page may follow. */
  hasMore?: boolean
  /** The number of rows on all pages; NaN if it is unknown. */
  total?: number
}

/** Receives a page of rows. */
type Take<Row> = (answer: Required<Answer<Row>>) => void

/** Loads from page 1, or the next page. */
type Load = 'reload' | 'more'

interface Source<Row> {
  /** The rows shown. The page may have changed them since they were loaded. */
  rows(): Row[]
  show(rows: Row[]): void
  size(): number
  /** The position of the last row that is visible, or about to be. */
  lastInView(): number
  /** Requests a page. The result is passed to `complete`. */
  query(page: number, isCurrent: () => boolean): Promise<unknown>
}

/** Decides what a paged list has to load, and when. */
export class Loader<Row extends object> {
  readonly state = reactive({
    running: undefined as Load | undefined,
    failed: undefined as Load | undefined,
    /** What the service said about the failure. */
    reason: '',
    hasMore: false,
    /** Whether a load has succeeded, so that having no rows means that the list is empty. */
    isAnswered: false,
  })
  /** Receives the reply to the latest request. Replies to earlier ones are ignored. */
  private pending?: Take<Row>
  /** The number of the last page loaded; 0 while there is none. */
  private page = 0
  /** The rows after the last load, to notice what the page has removed or replaced since. */
  private loaded: Row[] = []
  /** The number of rows on all pages at the last load; NaN if it is unknown. */
  private total = NaN
  /** Whether to refresh the rows after the load that is running. */
  private isOutdated = false

  constructor(private readonly source: Source<Row>) {}

  /** Loads from page 1 after the filter has changed. */
  reload(): void {
    this.page = 0
    this.state.hasMore = false
    this.show([])
    this.renew()
  }

  /** Loads the rows again, after a load that is running: steady notices would keep it from ever ending. */
  refresh(): void {
    if (this.state.running) this.isOutdated = true
    else this.renew()
  }

  /** Loads the next page. Somebody is waiting for it, so a refresh has to start again afterwards. */
  more(): void {
    const { running, failed, hasMore } = this.state
    if (running === 'more' || !hasMore) return
    this.isOutdated ||= (running ?? failed) === 'reload'
    this.start('more')
    // It only ever starts again at an earlier page than its first one, so that it ends even if the total keeps changing.
    const load = (page: number, first = page): void => {
      const take: Take<Row> = ({ rows, hasMore, total }) => {
        const earlier = this.nextPage(total)
        if (earlier < first) return load(earlier)
        const held = this.source.rows()
        const fresh = onlyNew(held, rows)
        if (!fresh.length && hasMore) return load(page + 1, first)
        this.end([...held, ...fresh], page, hasMore, total)
      }
      this.ask(page, take, () => load(this.nextPage()))
    }
    load(this.nextPage())
  }

  retry(): void {
    const { failed } = this.state
    if (failed === 'more') this.more()
    else if (failed) this.refresh()
  }

  /** Ends the latest request. Rows that were passed without a request replace the list. */
  complete({ rows, hasMore = false, total: sent }: Answer<Row>): void {
    const { pending } = this
    // If a further page is empty, there are only the rows of those before, whether or not the service says so.
    const total = sent || (rows.length || hasMore ? NaN : this.page * this.source.size())
    this.pending = undefined
    if (pending) pending({ rows, hasMore, total })
    else this.end(rows, 1, hasMore, total)
  }

  /**
   * Ends the latest request, which has failed. The old rows stay, unless the service has answered that there are none.
   * Returns whether the reason needs no toast: the list shows it, as it has no rows, or goes on with another page.
   */
  fail(reason = '', isAnswered = false): boolean {
    if (!this.pending) return false
    const { running } = this.state
    if (isAnswered) this.complete({ rows: [] })
    else this.pending = undefined
    if (isAnswered && this.state.running) return true
    const isEmpty = !this.loaded.length
    if (!isAnswered || isEmpty)
      Object.assign(this.state, { running: undefined, failed: isAnswered ? 'reload' : running, reason })
    return isEmpty
  }

  /** Returns a function that tells whether the current request is still the latest. */
  trackRequest(): () => boolean {
    const { pending } = this
    return () => pending === this.pending
  }

  /**
   * Loads from page 1 until the last row in view is there again, and replaces all rows at once. Those below are left to
   * `more`, so that no row shown is outdated.
   */
  private renew(): void {
    this.start('reload')
    this.isOutdated = false
    const load = (page: number, above: Row[]): void => {
      const take: Take<Row> = ({ rows, hasMore, total }) => {
        const fresh = [...above, ...onlyNew(above, rows)]
        const last = this.source.lastInView()
        // If it isn't on its page any more, new rows have pushed it down by their number, or it was deleted.
        const isMissing = onlyNew(fresh, this.source.rows().slice(last, last + 1)).length > 0
        const lowest = last + Math.max(total - this.total || 0, 0)
        if (isMissing && above.length <= lowest && hasMore) return load(page + 1, fresh)
        this.end(fresh, page, hasMore, total)
      }
      this.ask(page, take, () => this.renew())
    }
    load(1, [])
  }

  private start(load: Load): void {
    Object.assign(this.state, { running: load, failed: undefined })
  }

  /** Requests a page. If the screen removes or replaces rows meanwhile, the reply is outdated: `again` replaces it. */
  private ask(page: number, take: Take<Row>, again: () => void): void {
    // After `reload`, the old rows are still there for a moment.
    const before = this.page ? this.source.rows().map((row) => toRaw(row)) : []
    this.pending = ({ rows, hasMore, total }) => {
      if (this.changed(before)) again()
      else take({ rows, hasMore: hasMore && !(total <= page * this.source.size()), total })
    }
    const isCurrent = this.trackRequest()
    void this.source
      .query(page, isCurrent)
      .catch((error: unknown) => console.error('The query of a list failed', error))
      // If the query ends without a result, it has failed.
      .then(() => isCurrent() && this.fail())
  }

  private end(rows: Row[], page: number, hasMore: boolean, total: number): void {
    this.page = page
    this.total = total
    this.show(rows)
    Object.assign(this.state, { running: undefined, failed: undefined, hasMore, isAnswered: true })
    if (this.isOutdated) this.refresh()
  }

  private show(rows: Row[]): void {
    this.loaded = rows.map((row) => toRaw(row))
    this.source.show(rows)
  }

  /** The number of these rows that the screen has removed or replaced since. */
  private changed(rows: Row[]): number {
    const shown = new Set<object>(this.source.rows().map((row) => toRaw(row)))
    return rows.filter((row) => idOf(row) !== undefined && !shown.has(row)).length
  }

  /**
   * The next page to load. Rows that the screen has removed or replaced may have left the service's list, and a smaller
   * total shows that others have removed some: later ones have then moved up to pages already loaded, which are loaded
   * again.
   */
  private nextPage(total = NaN): number {
    const removed = Math.max(this.changed(this.loaded), this.total - total || 0)
    return Math.max(this.page + 1 - Math.ceil(removed / this.source.size()), 1)
  }
}
