import type { PageRecord, PopupOwner } from './types'

type Guard = () => boolean | Promise<boolean>

interface Held<T> {
  fn: T
  owner?: PopupOwner
}

/** What stands between a person's "back" and leaving the page: open pop-ups, then questions. */
export class BackStops {
  private popups: Held<() => void>[] = []
  private guards: Held<Guard>[] = []

  /** `onPopups` is called whenever one has opened or closed. */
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

  /** True when something was open. */
  closeNewest(page?: PageRecord): boolean {
    return this.close(this.newest(page))
  }

  /** Also what only waits behind it, such as the next question. */
  closeAllOverPages(): void {
    while (this.close(this.popups.findLast(({ owner }) => owner === true)));
  }

  hasGuard(page: PageRecord): boolean {
    return this.guards.some((held) => concerns(held, page))
  }

  /** The newest is asked first; true = stay. One that fails keeps nobody on the page. */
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
