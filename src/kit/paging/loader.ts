import { reactive } from 'vue'
import { idOf, onlyNew } from './keys'

interface Answer<Row> {
  rows: Row[]
  /** The number of rows on all pages; absent on the last page. */
  total?: number
}

/** What `qor-paging` offers to the helpers that load it. */
export interface PagedList {
  complete(rows?: object[], total?: number): void
  pageSize(): number
  trackRequest(): () => boolean
}

/** From page 1; the next page; pages that were loaded before. */
type Load = 'reload' | 'more' | 'refresh'

interface Source<Row> {
  /** The rows that are shown; the page may have changed them since the last load. */
  rows(): Row[]
  show(rows: Row[]): void
  size(): number
  /** The positions of the first and the last row in view, or about to be. */
  inView(): [number, number]
  /** Requests one page; the result comes through `complete`. */
  query(page: number, isCurrent: () => boolean): Promise<unknown>
}

/** What a paged list loads, and when. */
export class Loader<Row extends object> {
  readonly state = reactive({
    running: undefined as Load | undefined,
    failed: undefined as Load | undefined,
    hasMore: false,
    /** A load has succeeded, so having no rows means that the list is empty. */
    isAnswered: false,
  })
  /** Takes the result of the latest request. Earlier requests are stale. */
  private pending?: (answer: Answer<Row>) => void
  /** The last loaded page. */
  private page = 0
  /** How many rows the last load left, to tell what the page has removed since. */
  private count = 0
  /** By the id of a row, the page that it came with. */
  private readonly pages = new Map<unknown, number>()
  /** Loaded pages that may have changed since. */
  private readonly stale = new Set<number>()

  constructor(private readonly source: Source<Row>) {}

  /** Clears the rows at once, since the filter changed. With `keep` they stay until the new ones arrive. */
  reload(keep = false): void {
    this.start('reload')
    if (!keep) {
      this.page = 0
      this.state.hasMore = false
      this.show([])
    }
    this.ask(1, (answer) => this.begin(answer))
  }

  more(): void {
    if (this.state.running || !this.state.hasMore) return
    this.start('more')
    const page = this.nextPage()
    this.ask(page, ({ rows, total }) => {
      const held = this.source.rows()
      const fresh = onlyNew(held, rows)
      this.mark(page, fresh)
      this.end([...held, ...fresh], page, total)
    })
  }

  /**
   * The rows may have changed: requests those in view again, and page 1, which brings new rows and the counts that a
   * screen shows beside them. The other pages follow when they come into view.
   */
  refresh(): void {
    if (!this.page) return this.reload()
    for (let page = 1; page <= this.page; page += 1) this.stale.add(page)
    this.renew([1, ...this.pagesInView()])
  }

  /** Requests the stale pages in view. To be called when other rows have come into view. */
  refreshView(): void {
    if (!this.stale.size || this.state.running || this.state.failed) return
    const pages = this.pagesInView().filter((page) => this.stale.has(page))
    if (pages.length) this.renew(pages)
  }

  retry(): void {
    const { failed } = this.state
    if (failed === 'more') this.more()
    else if (failed === 'refresh') this.refresh()
    else if (failed) this.reload(true)
  }

  /** Ends the latest request. Without an answer it has failed, and the rows stay. */
  complete(answer?: Answer<Row>): void {
    const { pending } = this
    this.pending = undefined
    if (!answer) return pending && this.fail()
    // Rows given without a request replace the list.
    if (pending) pending(answer)
    else this.begin(answer)
  }

  /** Gives a function that tells whether the request now running is still the latest. */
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

  /** Rows that the screen added itself count as the first page's. */
  private pageOf(row: Row | undefined): number {
    return (row && this.pages.get(idOf(row))) ?? 1
  }

  /** All loaded pages if rows have no ids, since those can't be told from each other. */
  private pagesInView(): number[] {
    const rows = this.source.rows()
    const canTell = rows.every((row) => idOf(row) !== undefined)
    const [first, last] = canTell
      ? this.source.inView().map((place) => this.pageOf(rows[place]))
      : [1, this.page]
    return Array.from({ length: Math.max(last - first, 0) + 1 }, (_, at) => first + at)
  }

  /** Requests these loaded pages, in ascending order, and swaps them in at once. */
  private renew(wanted: number[]): void {
    const pages = [...new Set(wanted)]
    const fresh: Row[][] = []
    const gather = (at: number) =>
      this.ask(pages[at], ({ rows, total }) => {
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
      })
    this.start('refresh')
    gather(0)
  }

  /** The rows of each page: the fresh ones, and those of the other pages as they are. */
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

  private ask(page: number, take: (answer: Answer<Row>) => void): void {
    this.pending = take
    const isCurrent = this.trackRequest()
    void this.source
      .query(page, isCurrent)
      .catch((error: unknown) => console.error('The query of a list failed', error))
      // A query that ends without a result has failed.
      .then(() => isCurrent() && this.complete())
  }

  private fail(): void {
    const { running } = this.state
    Object.assign(this.state, { running: undefined, failed: running })
  }

  private end(rows: Row[], page: number, total = 0): void {
    this.page = page
    this.show(rows)
    const hasMore = page * this.source.size() < total
    Object.assign(this.state, { running: undefined, failed: undefined, hasMore, isAnswered: true })
  }

  private show(rows: Row[]): void {
    this.count = rows.length
    this.source.show(rows)
  }

  /** Removing rows moves later ones up into pages already loaded, so those pages are requested again. */
  private nextPage(): number {
    const rows = this.source.rows()
    const canTell = rows.every((row) => idOf(row) !== undefined)
    const removed = canTell ? Math.max(this.count - rows.length, 0) : 0
    return Math.max(this.page + 1 - Math.ceil(removed / this.source.size()), 1)
  }
}
