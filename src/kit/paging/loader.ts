import { reactive, toRaw } from 'vue'
import { idOf, onlyNew } from './keys'

interface Answer<Row> {
  rows: Row[]
  /** The number of rows on all pages; absent on the last page. */
  total?: number
}

/** Loads from page 1, the next page, or pages that were loaded before. */
type Load = 'reload' | 'more' | 'refresh'

interface Source<Row> {
  /** The rows shown. The page may have changed them since they were loaded. */
  rows(): Row[]
  show(rows: Row[]): void
  size(): number
  /** The positions of the first and last row that are visible, or about to be. */
  inView(): [number, number]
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
  private pending?: (answer: Answer<Row>) => void
  /** The number of the last page loaded. */
  private page = 0
  /** The rows after the last load, to notice what the page has removed or replaced since. */
  private loaded: Row[] = []
  /** The page on which each row was loaded, by the row's id. */
  private readonly pages = new Map<unknown, number>()
  /** Loaded pages that may have changed since. */
  private readonly stale = new Set<number>()

  constructor(private readonly source: Source<Row>) {}

  /** Loads from page 1 after the filter has changed. With `keep`, the old rows stay until the new ones arrive. */
  reload(keep = false): void {
    this.start('reload')
    if (!keep) {
      this.page = 0
      this.state.hasMore = false
      this.show([])
    }
    this.ask(1, (answer) => this.begin(answer), keep ? () => this.reload(true) : undefined)
  }

  more(): void {
    if (this.state.running || !this.state.hasMore) return
    this.start('more')
    const load = (page: number): void => {
      const take = ({ rows, total }: Answer<Row>) => {
        const held = this.source.rows()
        const fresh = onlyNew(held, rows)
        if (!fresh.length && page <= this.page && total !== undefined) return load(page + 1)
        this.mark(page, fresh)
        this.end([...held, ...fresh], page, total)
      }
      this.ask(page, take, () => load(this.nextPage()))
    }
    load(this.nextPage())
  }

  /**
   * Reloads the visible pages, since rows may have changed, and page 1, for new rows and for the counts that a screen
   * shows beside them. Other pages are reloaded when they come into view.
   */
  refresh(): void {
    if (!this.page) return this.reload()
    for (let page = 1; page <= this.page; page += 1) this.stale.add(page)
    this.renew([1, ...this.pagesInView()])
  }

  /** Reloads outdated pages that are visible. Call it when other rows have come into view. */
  refreshView(): void {
    if (!this.stale.size || this.state.running || this.state.failed) return
    const pages = this.pagesInView().filter((page) => this.stale.has(page))
    if (!pages.length) return
    // If rows have left the list since the last load, others have moved up to the pages before these.
    if (this.changed(this.loaded)) this.refresh()
    else this.renew(pages)
  }

  retry(): void {
    const { failed } = this.state
    if (failed === 'more') this.more()
    else if (failed === 'refresh') this.refresh()
    else if (failed) this.reload(true)
  }

  /** Ends the latest request. Rows that were passed without a request replace the list. */
  complete(answer: Answer<Row>): void {
    const { pending } = this
    this.pending = undefined
    if (pending) pending(answer)
    else this.begin(answer)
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

  private begin({ rows, total }: Answer<Row>): void {
    this.pages.clear()
    this.stale.clear()
    this.mark(1, rows)
    this.end(rows, 1, total)
  }

  private mark(page: number, rows: Row[]): void {
    this.stale.delete(page)
    for (const row of rows) this.pages.set(idOf(row), page)
  }

  /** The page of a row. Rows added by the screen itself count as part of page 1. */
  private pageOf(row: Row | undefined): number {
    return (row && this.pages.get(idOf(row))) ?? 1
  }

  /** The visible pages, or all of them if rows have no ids and can't be distinguished. */
  private pagesInView(): number[] {
    const rows = this.source.rows()
    const canTell = rows.every((row) => idOf(row) !== undefined)
    const [first, last] = canTell
      ? this.source.inView().map((place) => this.pageOf(rows[place]))
      : [1, this.page]
    return Array.from({ length: Math.max(last - first, 0) + 1 }, (_, at) => first + at)
  }

  /** Reloads these pages, in ascending order, and replaces them all at once. */
  private renew(wanted: number[]): void {
    const pages = [...new Set(wanted)]
    const fresh: Row[][] = []
    const gather = (at: number): void => {
      const take = ({ rows, total }: Answer<Row>) => {
        const page = pages[at]
        fresh[page] = onlyNew(fresh.flat(), rows)
        if (at + 1 < pages.length && total !== undefined) return gather(at + 1)
        const last = total === undefined ? page : this.page
        this.end(
          this.merge(fresh)
            .slice(0, last + 1)
            .flat(),
          last,
          total,
        )
      }
      this.ask(pages[at], take, () => this.refresh())
    }
    this.start('refresh')
    gather(0)
  }

  /** The rows of each page, with the reloaded pages replaced. */
  private merge(fresh: Row[][]): Row[][] {
    const pages: Row[][] = []
    for (const row of onlyNew(fresh.flat(), this.source.rows())) (pages[this.pageOf(row)] ??= []).push(row)
    fresh.forEach((rows, page) => {
      pages[page] = rows
      this.mark(page, rows)
    })
    return pages
  }

  private start(load: Load): void {
    Object.assign(this.state, { running: load, failed: undefined })
  }

  /** Requests a page. If the screen removes or replaces rows meanwhile, the reply is outdated: `again` replaces it. */
  private ask(page: number, take: (answer: Answer<Row>) => void, again?: () => void): void {
    const before = this.source.rows().map((row) => toRaw(row))
    this.pending = (answer) => (again && this.changed(before) ? again() : take(answer))
    const isCurrent = this.trackRequest()
    void this.source
      .query(page, isCurrent)
      .catch((error: unknown) => console.error('The query of a list failed', error))
      // If the query ends without a result, it has failed.
      .then(() => isCurrent() && this.fail())
  }

  private end(rows: Row[], page: number, total = 0): void {
    this.page = page
    this.show(rows)
    const hasMore = page * this.source.size() < total
    Object.assign(this.state, { running: undefined, failed: undefined, hasMore, isAnswered: true })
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
   * The next page to load. Rows that the page has removed or replaced may have left the service's list: later ones have
   * then moved up to pages already loaded, which are loaded again.
   */
  private nextPage(): number {
    return Math.max(this.page + 1 - Math.ceil(this.changed(this.loaded) / this.source.size()), 1)
  }
}
