/**
 * Handles messages of conversations that aren't in the list, such as those of a new group, or one that the member has
 * deleted. Only the service knows their details, so the list is loaded before the member is notified.
 */
import { empty, toText } from '@/lib/utils'
import { state, type MsgListEntry } from '@/store'
import type { App } from './app'
import { conversationId, type ChatMessage } from './conversations'
import { refreshLists } from './list-fetches'

/** The waiting messages, by conversation. `isAsked` means that the list was requested after the message arrived. */
const waiting = new Map<string, { message: ChatMessage; isAsked: boolean }>()
/** Conversations that weren't in the loaded list either. They are ignored, or each message would load it again. */
const strangers = new Set<string>()

/** Called when the member joins a group, which may be one of the ignored ones. */
export const forgetStrangers = () => strangers.clear()

export function forgetUnlisted(): void {
  waiting.clear()
  forgetStrangers()
}

function ask(app: App): void {
  const added = [...waiting.values()].filter(({ isAsked }) => !isAsked)
  // If the list is already being loaded, this is called again afterwards.
  if (!added.length || app._isListComing()) return
  for (const one of added) one.isAsked = true
  refreshLists(app)
}

export function awaitRow(app: App, message: ChatMessage): void {
  const id = conversationId(message)
  if (!id || strangers.has(id)) return
  const known = waiting.get(id)
  if (!known) waiting.set(id, { message, isAsked: false })
  // A reply replaces the member's own message, which needs no notification.
  else if (!empty(known.message.mine)) known.message = message
  ask(app)
}

/** Called after each load. Returns the rows of conversations with new messages. */
export function takeAwaited(app: App, isFetched: boolean): MsgListEntry[] {
  const news: MsgListEntry[] = []
  const listed = new Map(state.vuex_msglist.map((row) => [toText(row.id), row]))
  for (const [id, { message, isAsked }] of isFetched ? waiting : []) {
    const row = listed.get(id)
    if (!row && !isAsked) continue
    waiting.delete(id)
    if (!row) strangers.add(id)
    else if (empty(message.mine)) news.push(row)
  }
  ask(app)
  return news
}
