import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'
import { check } from './utils'

interface Entry {
  value: unknown
  /** Milliseconds since the epoch; none: the entry stays. */
  until?: number
}

const entryName = (key: string) => `cache.${key}`

function entryOf(key: string): Entry | undefined {
  const entry = storage.get(entryName(key))
  if (!check(entry, 'object')) return undefined
  const until = Number(entry.until) || undefined
  return until && until <= clock.now() ? undefined : { value: entry.value, until }
}

/**
 * Keeps a value across restarts, for `lifetime` seconds when given.
 * A later value without a lifetime goes when the first one would have gone: so a count of the day ends with it.
 */
function add(key: string, value: unknown, lifetime?: number): void {
  const until = lifetime ? clock.now() + lifetime * 1000 : entryOf(key)?.until
  storage.set(entryName(key), { value, until })
}

/** Null, which counts as 0, when the key is missing or its time is over. */
function get(key: string): unknown {
  return entryOf(key)?.value ?? null
}

export const cache = { add, get }
