/**
 * Where unsent text, unsaved marks and a running sports test are stored. The App needs only this part, when somebody
 * signs out.
 */
import { files } from '@/runtime/files'
import { storage } from '@/runtime/storage'

const ITEM = 'typed'

let signOuts = 0

export const typedItem = (member: string, ...names: string[]): string => [ITEM, member, ...names].join('/')

export const typedItems = (member = ''): string[] =>
  storage.keys().filter((item) => item.startsWith(member ? `${ITEM}/${member}/` : `${ITEM}/`))

/** For what is too large for the storage of texts. */
export const typedFolder = (member: string): string => `_doc/${ITEM}/${member}`

/** Changes when somebody signs out on purpose, so that pages that are still closing don't store their text again. */
export const signOutCount = () => signOuts

/** Called when the user signed out in another tab, which has already removed the stored text if it was on purpose. */
export function stopStoringTyped(): void {
  signOuts++
}

/** Removes a member's unsent work, after signing out on purpose or deleting the account. */
export function forgetTyped(member: string): void {
  stopStoringTyped()
  if (!member) return
  typedItems(member).forEach(storage.remove)
  if (files.exists(typedFolder(member))) void files.remove(typedFolder(member)).catch(() => undefined)
}
