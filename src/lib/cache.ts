import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'
import { check } from './utils'

interface Entry {
  value: unknown
  /** When the entry expires, in ms since 1970; undefined if never. */
  until?: number
  /** In seconds, as passed to `add`. */
  lifetime?: number
}

const entryName = (key: string) => `cache.${key}`

function entryOf(key: string): Entry | undefined {
  const entry = storage.get(entryName(key))
  if (!check(entry, 'object')) return undefined
  return {
    value: entry.value,
    until: Number(entry.until) || undefined,
    lifetime: Number(entry.lifetime) || undefined,
  }
}

const isOver = ({ until }: Entry) => until !== undefined && until <= clock.now()

/**
 * Stores a value that survives restarts, for `lifetime` seconds if given. Updating it without a lifetime keeps the time
 * at which it expires, so that a daily count ends with the day. If it has already expired, the earlier lifetime starts
 * again.
 */
function add(key: string, value: unknown, lifetime?: number): void {
  const former = entryOf(key)
  if (!lifetime && former && !isOver(former)) return void storage.set(entryName(key), { ...former, value })
  const span = lifetime || former?.lifetime
  storage.set(entryName(key), { value, lifetime: span, until: span && clock.now() + span * 1000 })
}

/** The stored value; null if it is missing or has expired. */
function get(key: string): unknown {
  const entry = entryOf(key)
  return entry && !isOver(entry) ? (entry.value ?? null) : null
}

export const cache = { add, get }
