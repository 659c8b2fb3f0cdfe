import { storage } from '@/runtime/storage'

/** The tabs of a browser share the storage but not their memory. Every sign-out leaves a new mark here. */
const ITEM = 'signedOut'

let lastMark = storage.getText(ITEM)

export function markSignOut(): void {
  lastMark = String(Math.random())
  storage.setText(ITEM, lastMark)
}

/** True once for each sign-out in another tab. */
export function takeSignOut(): boolean {
  const known = lastMark
  lastMark = storage.getText(ITEM)
  return lastMark !== known
}
