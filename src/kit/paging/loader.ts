import { reactive } from 'vue'
import { Answers, type Answer } from './answers'
import { idOf, onlyNew } from './keys'

/** From page 1; the next page; the pages that are held, anew. */
type Load = 'reload' | 'more' | 'refresh'

interface Source<Row> {
  /** The rows that are shown; the page may have changed them since the last load. */
  rows(): Row[]
  show(rows: Row[]): void
  size(): number
  /** Asks for one page; its answer comes by `complete`. */
  query(page: number): Promise<unknown>
}

/** What a paged list loads, and when. */
export class Loader<Row extends object> {
  readonly state = reactive({
    running: undefined as Load | undefined,
    failed: undefined as Load | undefined,
    hasMore: false,
    /** The first answer has come: no rows now means that there are none. */
    isAnswered: false,
  })
  private readonly answers = new Answers<Row>()
  /** The last page that is held. */
  private page = 0
  /** How many rows the last load left, to tell what the page has removed since. */
  private count = 0
  /** Changes with each load, so that a late answer knows itself. */
  private turn = 0

  constructor(private readonly source: Source<Row>) {}

  /** The old rows answered another question and go at once, unless `keep` says that it is the same one. */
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

  /** The page's answer; without one the load has failed, and the rows stay. */
  complete(answer?: Answer<Row>): void {
    const isAsked = this.answers.give(answer)
    // Rows that nobody asked for are a list of their own.
    if (isAsked || !answer) return
    this.turn++
    this.begin(answer)
  }

  private begin({ rows, total }: Answer<Row>): void {
    this.end(rows, 1, total)
  }

  private start(load: Load): void {
    this.turn++
    Object.assign(this.state, { running: load, failed: undefined })
  }

  private ask(page: number, take: (answer: Answer<Row>) => void): void {
    const { turn } = this
    this.answers.ask(this.source.query(page), (answer) => {
      if (turn !== this.turn) return
      if (answer) take(answer)
      else this.fail()
    })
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

  /** Rows that were removed let later ones move up, into pages that have been read. */
  private nextPage(): number {
    const rows = this.source.rows()
    const canTell = rows.every((row) => idOf(row) !== undefined)
    const removed = canTell ? Math.max(this.count - rows.length, 0) : 0
    return Math.max(this.page + 1 - Math.ceil(removed / this.source.size()), 1)
  }
}
