import { storage } from '@/runtime/storage'

/** Notices changes by other browser tabs, which share the storage but not the memory. Each change stores a new mark. */
class TabMark {
  private last: string | null

  constructor(private readonly item: string) {
    this.last = storage.getText(item)
  }

  leave(): void {
    this.last = String(Math.random())
    storage.setText(this.item, this.last)
  }

  /** Whether another tab has made a change since the last call. */
  take(): boolean {
    const known = this.last
    this.last = storage.getText(this.item)
    return this.last !== known
  }
}

export const signOuts = new TabMark('signedOut')
export const newTokens = new TabMark('newToken')
