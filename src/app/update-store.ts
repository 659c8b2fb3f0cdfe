import { check, empty, isRecord, parse } from '@/lib/utils'
import { $uStore, isStoreName, valueAt, type Open } from '@/store'
import { harmless } from './socket-frame'

/**
 * Puts fields that the service sent into a record that the store already has. What the screens take apart as a list
 * or a record stays one.
 */
export function updateStore(name: unknown, fields: unknown): void {
  if (typeof name !== 'string' || !isStoreName(name) || !isRecord(fields)) return
  const held = valueAt(name)
  if (!isRecord(held) || empty(held)) return
  const record: Open = parse(held, {})
  for (const [field, value] of Object.entries(fields)) {
    const before = record[field]
    const isPlain = typeof before !== 'object' || before === null
    const after = isPlain ? value : parse<unknown>(harmless(value), null)
    if (isPlain || check(after) === check(before)) record[field] = after
  }
  $uStore(name, record)
}
