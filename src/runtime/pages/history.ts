/** What is needed to open a page again after a reload. */
export interface SavedPage {
  id: number
  route: string
  query: string
  /** What its opener handed over on the channel. */
  handed: [name: string, values: unknown[]][]
  isTyped?: boolean
}

interface Entry {
  position: number
  /** The stack up to and with the page of this entry. */
  pages: SavedPage[]
  kept?: unknown
}

/** The part of a browser window that a trail walks on. */
export interface TrailWindow {
  history: Pick<History, 'length' | 'state' | 'go' | 'pushState' | 'replaceState'>
  location: Pick<Location, 'hash'>
  document: { addEventListener(name: 'load', fn: (event: { target: unknown }) => void, capture: true): void }
  addEventListener(name: 'popstate', fn: (event: { state: unknown }) => void): void
}

interface TrailEvents {
  /** The person went so many entries back. The trail follows the stack again after the next `follow`. */
  onBack(steps: number): void
  /** An address was typed, or a link in a text followed. */
  onAddress(hash: string): void
}

/** Id of an entry that stands for no page: on the first one the browser's button would leave the app. */
const SPARE = -1

/**
 * Keeps the browser's history in line with the page stack: one entry a page. The address shows the route alone;
 * the query and what the opener handed over lie in the entry, so they survive a reload and stand in no address.
 */
export class Trail {
  /** What comes back with the pages after a reload. */
  kept: unknown
  /** Ids of the pages that the browser's entries stand for, also of those ahead. */
  private ids: number[] = []
  private position = 0
  private address: string
  private wanted: SavedPage[] = []
  private walking = false
  private arrived?: (state: unknown) => void
  /** A frame adds entries of its own, also for a page that is closed by now. */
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

  /** The stack as it was before a reload. */
  restore(): SavedPage[] {
    const { state } = this.window.history
    if (!isEntry(state)) return []
    this.position = state.position
    this.kept = state.kept
    this.ids = state.pages.map((page) => page.id)
    return state.pages.filter((page) => page.id !== SPARE)
  }

  /**
   * A call while the trail is still walking only changes where it walks to. With `spare` the last page gets a second
   * entry, so that the browser's back button stays within the app and can be handled.
   */
  async follow(pages: SavedPage[], spare = false): Promise<void> {
    this.wanted = spare ? [...pages, { ...pages[pages.length - 1], id: SPARE, handed: [] }] : pages
    if (this.walking) return
    this.walking = true
    await this.walk()
    // The entries below are gone, or not to be reached: the trail starts over from here.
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
   * A step between a frame's entries, or beyond the oldest of the fifty that browsers keep, reports nothing, and would
   * be waited for in vain. From a new entry each step reports, and the history's length tells how far back it goes.
   */
  private isUnsure(): boolean {
    return this.hadFrame || this.ids.length > this.window.history.length
  }

  /** The entry from which the rest can be written. */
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

  /** False when the browser takes no entry at all: Safari does after a hundred in half a minute. */
  private put(method: 'pushState' | 'replaceState', position: number): boolean {
    const pages = this.wanted.slice(0, position + 1)
    const address = `#/${pages[pages.length - 1]?.route ?? ''}`
    // Too large for the browser: the page is worth more than what it was handed.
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

  /** However long it takes on a slow phone: a step given up too early would later pass for the person's own. */
  private step(delta: number): Promise<void> {
    return new Promise((resolve) => {
      this.arrived = (state) => {
        this.arrived = undefined
        // An entry from before the trail began. To go on from there would lead out of the app.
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
    // Forward: a closed page stays closed.
    void this.follow(this.wanted)
  }

  private onTyped(): void {
    const { hash } = this.window.location
    // The same address again replaces the entry, any other adds one.
    if (hash !== this.address) this.ids = [...this.ids.slice(0, ++this.position), 0]
    this.address = hash
    this.events.onAddress(hash)
  }
}

function isEntry(state: unknown): state is Entry {
  if (typeof state !== 'object' || state === null) return false
  return 'position' in state && 'pages' in state && Array.isArray(state.pages)
}
