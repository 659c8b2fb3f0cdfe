/**
 * Conversations that get a message but have no row in the list: a new group, or one whose row the member deleted. Only
 * the service knows them, so the list is fetched, and then the member is told of the message.
 */
import { empty, toText } from '@/lib/utils'
import { state, type MsgListEntry } from '@/store'
import type { App } from './app'
import { conversationId, type ChatMessage } from './conversations'
import { refreshLists } from './list-fetches'

/** By conversation. `isAsked`: a fetch that began after the message will tell. */
const waiting = new Map<string, { message: ChatMessage; isAsked: boolean }>()
/** The list came without them. They aren't asked for again, or each of their messages would fetch it. */
const strangers = new Set<string>()

/** The member was taken into a group: perhaps into one of them. */
export const forgetStrangers = () => strangers.clear()

export function forgetUnlisted(): void {
  waiting.clear()
  forgetStrangers()
}

function ask(app: App): void {
  const added = [...waiting.values()].filter(({ isAsked }) => !isAsked)
  // The end of a fetch that is on its way leads here again.
  if (!added.length || app._isListComing()) return
  for (const one of added) one.isAsked = true
  refreshLists(app)
}

export function awaitRow(app: App, message: ChatMessage): void {
  const id = conversationId(message)
  if (!id || strangers.has(id)) return
  const known = waiting.get(id)
  if (!known) waiting.set(id, { message, isAsked: false })
  // One's own message is no news, but the answer to it is.
  else if (!empty(known.message.mine)) known.message = message
  ask(app)
}

/** Called after each fetch. Gives the rows that it brought and that hold news. */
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
