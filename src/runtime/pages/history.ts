/** The data needed to open a page again after a reload. */
export interface SavedPage {
  id: number
  route: string
  query: string
  /** The events that the opener has sent to the page. */
  handed: [name: string, values: unknown[]][]
  isTyped?: boolean
}

interface Entry {
  position: number
  /** The page stack at this entry. */
  pages: SavedPage[]
  kept?: unknown
}

/** What `Trail` needs of a browser window; tests replace it. */
export interface TrailWindow {
  history: Pick<History, 'length' | 'state' | 'go' | 'pushState' | 'replaceState'>
  location: Pick<Location, 'hash'>
  document: { addEventListener(name: 'load', fn: (event: { target: unknown }) => void, capture: true): void }
  addEventListener(name: 'popstate', fn: (event: { state: unknown }) => void): void
}

interface TrailEvents {
  /** Called when the user has gone back by this many entries. The entries match the stack again after `follow`. */
  onBack(steps: number): void
  /** Called when an address was typed, or a link in a text was tapped. */
  onAddress(hash: string): void
}

/**
 * The id of an extra entry without a page. Without it, the browser's back button would leave the app on the first page.
 */
const SPARE = -1

/**
 * Keeps the browser's history in line with the page stack, with one entry for each page. The address only shows the
 * route. The query and the opener's data are stored in the entry: they survive a reload, but appear in no address.
 */
export class Trail {
  /** A value kept along with the pages, restored after a reload. */
  kept: unknown
  /** The id of the page at each entry, including entries ahead of the current one. */
  private ids: number[] = []
  private position = 0
  private address: string
  private wanted: SavedPage[] = []
  private walking = false
  private arrived?: (state: unknown) => void
  /** Whether a page has contained a frame. Frames add entries of their own, which remain after their page is closed. */
  private hadFrame = false

  constructor(
    private readonly window: TrailWindow,
    private readonly events: TrailEvents,
  ) {
    this.address = window.location.hash
    const onLoad = ({ target }: { target: unknown }) => {
      if (target instanceof HTMLIFrameElement) this.hadFrame = true
    }
    window.document.addEventListener('load', onLoad, true)
    window.addEventListener('popstate', ({ state }) => this.onMove(state))
  }

  /** Returns the page stack from before a reload. */
  restore(): SavedPage[] {
    const { state } = this.window.history
    if (!isEntry(state)) return []
    this.position = state.position
    this.kept = state.kept
    this.ids = state.pages.map((page) => page.id)
    return state.pages.filter((page) => page.id !== SPARE)
  }

  /**
   * Makes the history match the pages. If it is called while the history is still moving, only the destination changes.
   * With `spare`, the last page gets a second entry, so that the browser's back button can be handled by the app.
   */
  async follow(pages: SavedPage[], spare = false): Promise<void> {
    this.wanted = spare ? [...pages, { ...pages[pages.length - 1], id: SPARE, handed: [] }] : pages
    if (this.walking) return
    this.walking = true
    await this.walk()
    // If the entries below are missing or can't be reached, begin a new trail at this entry.
    if (this.goal() !== this.position) Object.assign(this, { position: 0, ids: [] })
    this.write()
    this.walking = false
  }

  private async walk(): Promise<void> {
    while (this.goal() !== this.position) {
      if (this.goal() < this.position && this.isUnsure() && !this.put('pushState', this.position + 1)) return
      const way = this.goal() - this.position
      const longest = 1 - this.window.history.length
      await this.step(Math.max(way, longest))
      if (way < longest) return
    }
  }

  /**
   * Whether going back may fire no event, so that waiting for it would never end. This happens between the entries of a
   * frame, and beyond the oldest of the 50 entries that browsers keep. From a new entry, every step fires one.
   */
  private isUnsure(): boolean {
    return this.hadFrame || this.ids.length > this.window.history.length
  }

  /** The position to go to, from which the remaining entries can be written. */
  private goal(): number {
    const same = this.samePages()
    if (same === this.wanted.length) return same - 1
    return same === 0 || this.position === same ? same : same - 1
  }

  private samePages(): number {
    const differs = this.wanted.findIndex((page, index) => page.id !== this.ids[index])
    return differs < 0 ? this.wanted.length : differs
  }

  private write(): void {
    const last = this.wanted.length - 1
    const same = this.samePages()
    if (same > last || this.position >= same) this.put('replaceState', this.position)
    while (this.position < last && this.put('pushState', this.position + 1));
  }

  /** Writes an entry. Returns false if the browser refuses, as Safari does after 100 entries in 30 seconds. */
  private put(method: 'pushState' | 'replaceState', position: number): boolean {
    const pages = this.wanted.slice(0, position + 1)
    const address = `#/${pages[pages.length - 1]?.route ?? ''}`
    // If the entry is too large for the browser, store the pages without the data from their openers.
    const bare = pages.map((page) => ({ ...page, handed: [] }))
    const isTaken = [pages, bare].some((kept) => {
      try {
        const entry: Entry = { position, pages: kept, kept: this.kept }
        this.window.history[method](entry, '', address)
        return true
      } catch {
        return false
      }
    })
    if (!isTaken) return false
    this.address = address
    this.position = position
    this.ids = [...this.ids.slice(0, position), pages[position]?.id ?? 0]
    return true
  }

  /**
   * Moves through the history and waits, even on a slow phone: after a time-out, the move would look like the user's
   * own.
   */
  private step(delta: number): Promise<void> {
    return new Promise((resolve) => {
      this.arrived = (state) => {
        this.arrived = undefined
        // This entry is older than the app. Going on from here would leave the app.
        if (!isEntry(state)) this.position += delta
        resolve()
      }
      this.window.history.go(delta)
    })
  }

  private onMove(state: unknown): void {
    const from = this.position
    if (isEntry(state)) this.position = state.position
    if (this.arrived) return this.arrived(state)
    if (!isEntry(state)) return this.onTyped()
    if (this.position < from) return this.events.onBack(from - this.position)
    // The user went forward, but closed pages stay closed.
    void this.follow(this.wanted)
  }

  private onTyped(): void {
    const { hash } = this.window.location
    // The browser adds an entry only if the address differs from the current one.
    if (hash !== this.address) this.ids = [...this.ids.slice(0, ++this.position), 0]
    this.address = hash
    this.events.onAddress(hash)
  }
}

function isEntry(state: unknown): state is Entry {
  if (typeof state !== 'object' || state === null) return false
  return 'position' in state && 'pages' in state && Array.isArray(state.pages)
}
