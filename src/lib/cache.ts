import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'
import { check } from './utils'

interface Entry {
  value: unknown
  /** Milliseconds since the epoch; none: the entry stays. */
  until?: number
  /** Seconds, as they were given. */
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
 * Keeps a value across restarts, for `lifetime` seconds when given.
 * A later value without a lifetime goes when the first one would have gone: so a count of the day ends with it. When
 * that is over it lasts as long as the first one did, or a count that was read before midnight would stay for ever.
 */
function add(key: string, value: unknown, lifetime?: number): void {
  const former = entryOf(key)
  if (!lifetime && former && !isOver(former)) return void storage.set(entryName(key), { ...former, value })
  const span = lifetime || former?.lifetime
  storage.set(entryName(key), { value, lifetime: span, until: span && clock.now() + span * 1000 })
}

/** Null, which counts as 0, when the key is missing or its time is over. */
function get(key: string): unknown {
  const entry = entryOf(key)
  return entry && !isOver(entry) ? (entry.value ?? null) : null
}

export const cache = { add, get }
