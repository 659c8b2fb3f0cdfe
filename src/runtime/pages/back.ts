import type { PageRecord, PopupOwner } from './types'

type Guard = () => boolean | Promise<boolean>

interface Held<T> {
  fn: T
  owner?: PopupOwner
}

/** Everything that "back" has to deal with before it closes the page: first open pop-ups, then the page's guards. */
export class BackStops {
  private popups: Held<() => void>[] = []
  private guards: Held<Guard>[] = []

  /** `onPopups` is called whenever a pop-up opens or closes. */
  constructor(private readonly onPopups = () => {}) {}

  onClose(close: () => void, owner?: PopupOwner): () => void {
    const popup = { fn: close, owner }
    this.popups.push(popup)
    this.onPopups()
    return () => this.drop(popup)
  }

  addGuard(ask: Guard, page?: PageRecord): () => void {
    const guard = { fn: ask, owner: page }
    this.guards.push(guard)
    return () => (this.guards = this.guards.filter((other) => other !== guard))
  }

  newest(page?: PageRecord): Held<() => void> | undefined {
    return this.popups.findLast((held) => concerns(held, page))
  }

  /** Closes the newest pop-up. Returns false if there was none. */
  closeNewest(page?: PageRecord): boolean {
    return this.close(this.newest(page))
  }

  /** Closes all pop-ups that belong to whatever page is open, including questions that are still waiting. */
  closeAllOverPages(): void {
    while (this.close(this.popups.findLast(({ owner }) => owner === true)));
  }

  hasGuard(page: PageRecord): boolean {
    return this.guards.some((held) => concerns(held, page))
  }

  /** Asks the guards, newest first, whether to stay on the page. A guard that fails counts as no. */
  async ask(page: PageRecord): Promise<boolean> {
    for (const guard of this.guards.filter((held) => concerns(held, page)).reverse()) {
      try {
        if (await guard.fn()) return true
      } catch (error) {
        console.error('back guard failed', error)
      }
    }
    return false
  }

  forget(page: PageRecord): void {
    this.popups = this.popups.filter((held) => held.owner !== page)
    this.guards = this.guards.filter((held) => held.owner !== page)
  }

  private close(popup?: Held<() => void>): boolean {
    if (!popup) return false
    this.drop(popup)
    popup.fn()
    return true
  }

  private drop(popup: Held<() => void>): void {
    this.popups = this.popups.filter((other) => other !== popup)
    this.onPopups()
  }
}

function concerns(held: Held<unknown>, page?: PageRecord): boolean {
  return typeof held.owner !== 'object' || held.owner === page
}
