/** Where the text of unsent forms and a running sports test are stored. The App needs only this when somebody signs out. */
import { storage } from '@/runtime/storage'

const ITEM = 'typed'

let signOuts = 0

export const typedItem = (member: string, ...names: string[]): string => [ITEM, member, ...names].join('/')

export const typedItems = (member = ''): string[] =>
  storage.keys().filter((item) => item.startsWith(member ? `${ITEM}/${member}/` : `${ITEM}/`))

/** Changes when somebody signs out on purpose: pages that are still closing must not store their text again. */
export const signOutCount = () => signOuts

/** For a sign-out in another tab, which has removed what was stored unless the session had only expired. */
export function stopStoringTyped(): void {
  signOuts++
}

/** For a sign-out on purpose, and for a deleted account. */
export function forgetTyped(member: string): void {
  stopStoringTyped()
  if (member) typedItems(member).forEach(storage.remove)
}
