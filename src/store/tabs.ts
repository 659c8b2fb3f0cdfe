import { storage } from '@/runtime/storage'

/** The tabs of a browser share the storage but not their memory. A new mark tells the others of each change. */
class TabMark {
  private last: string | null

  constructor(private readonly item: string) {
    this.last = storage.getText(item)
  }

  leave(): void {
    this.last = String(Math.random())
    storage.setText(this.item, this.last)
  }

  /** True once for each change in another tab. */
  take(): boolean {
    const known = this.last
    this.last = storage.getText(this.item)
    return this.last !== known
  }
}

export const signOuts = new TabMark('signedOut')
export const newTokens = new TabMark('newToken')
