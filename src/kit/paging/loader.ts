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

/** From page 1; the next page; all loaded pages again. */
type Load = 'reload' | 'more' | 'refresh'

interface Source<Row> {
  /** The rows that are shown; the page may have changed them since the last load. */
  rows(): Row[]
  show(rows: Row[]): void
  size(): number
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
      this.end([...held, ...onlyNew(held, rows)], page, total)
    })
  }

  refresh(): void {
    if (!this.page) return this.reload()
    const last = this.page
    const fresh: Row[] = []
    const gather = (page: number) =>
      this.ask(page, ({ rows, total }) => {
        fresh.push(...onlyNew(fresh, rows))
        if (page < last && total !== undefined) return gather(page + 1)
        this.end(fresh, page, total)
      })
    this.start('refresh')
    gather(1)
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
    this.end(rows, 1, total)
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
