/** Reads the newest version of a stored record, past the service's cache. */
import { isMissing, succeeded, type Paged, type Reply } from '@/lib/http'
import { empty } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import type { Loose } from '@/store'
import { sameId } from './list'
import { rowsIn } from './stored'

/** In ms. */
const FRESH_TIME = 10_000

/** Asks a list for its newest rows, past the service's cache. */
export const NEWEST = { page: 1, limit: 10, refresh: 1 }

/** The query for a list around the row with the id `msgid`: the service answers with the tab that contains it. */
export const aroundRow = (msgid?: Loose) => ({ ...NEWEST, limit: 100, msgid })

/** Converts the record in a reply. A failed reply is passed on as it is. */
export async function convertReply<Row, Value>(
  request: Promise<Reply<Row>>,
  valueOf: (row: Row) => Value | undefined,
): Promise<Reply<Value>> {
  const { data, ...reply } = await request
  return succeeded(reply) && !empty(data) ? { ...reply, data: valueOf(data as Row) } : reply
}

/** The newest rows of all tabs, where a request only gets those of one. Somebody may have dealt with a record by now. */
export async function inAllTabs<Tab, Row>(
  tabs: Tab[],
  list: (tab: Tab) => Promise<Reply<Paged<Row>>>,
): Promise<Reply<Paged<Row>>> {
  const replies = await Promise.all(tabs.map(list))
  const rows = replies.flatMap(({ data }) => rowsIn(data?.rows))
  const failed = replies.find((reply) => !succeeded(reply) && !isMissing(reply))
  // Even so, the record may be among those that have come.
  return { ...(failed ?? { status: 200 }), data: { rows, total: rows.length } }
}

/** Reads a record that only a list provides; no data if it isn't there. */
export async function rowIn<Row extends { id?: Loose }>(
  list: Promise<Reply<Paged<Row>>>,
  id?: Loose,
): Promise<Reply<Row>> {
  const { data, ...reply } = await list
  return { ...reply, data: rowsIn(data?.rows).find((row) => sameId(row.id, id)) }
}

/**
 * Reads a record that only a list provides: `list` gets the query for its rows. The record is among the newest ones as a
 * rule, and all others would take long on a slow line.
 */
export async function findRow<Row extends { id?: Loose }>(
  id: Loose | undefined,
  list: (query: ReturnType<typeof aroundRow>) => Promise<Reply<Paged<Row>>>,
): Promise<Reply<Row>> {
  const query = aroundRow(id)
  const reply = await rowIn(list({ ...query, limit: NEWEST.limit }), id)
  return isMissing(reply) ? rowIn(list(query), id) : reply
}

/**
 * Reads a record while a question about it is open, so that nobody waits for it afterwards. If the question is answered
 * late, the record is read once more.
 */
export function readAhead<Row>(read: () => Promise<Reply<Row>>): () => Promise<Reply<Row>> {
  const reading = read()
  const startedAt = clock.now()
  return () => (clock.now() - startedAt > FRESH_TIME ? read() : reading)
}
