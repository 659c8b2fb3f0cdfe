import { check, empty, isRecord, parse } from '@/lib/utils'
import { $uStore, isStoreName, state, valueAt, type Open } from '@/store'
import { harmless } from './socket-frame'

const isNested = (value: unknown) => typeof value === 'object' && value !== null

/** Converts the new value to the type of the old one, on which screens rely. Keeps the old value if that fails. */
function ofSameKind(before: unknown, value: unknown): unknown {
  if (before === undefined || before === null) return value
  if (typeof value === 'number' && typeof before === 'string') return String(value)
  if (typeof before === 'string') return typeof value === 'string' ? value : before
  if (!isNested(before)) return isNested(value) ? before : value
  const after = parse<unknown>(harmless(value), null)
  if (check(after) !== check(before)) return before
  return Array.isArray(after) ? after.filter((row) => row !== null) : after
}

/** Whether the update would change who is signed in, which only signing in and out may do. */
function changesMember(name: string, record: Open): boolean {
  const member = name === 'vuex_user' ? record.userInfo : name === 'vuex_user.userInfo' && record
  return isRecord(member) && member.uniquecode !== state.vuex_user.userInfo?.uniquecode
}

/** Updates a record in the store with fields from the service. */
export function updateStore(name: unknown, fields: unknown): void {
  if (typeof name !== 'string' || !isStoreName(name) || !isRecord(fields)) return
  const held = valueAt(name)
  if (!isRecord(held) || empty(held)) return
  const record: Open = parse(held, {})
  for (const [field, value] of Object.entries(fields)) record[field] = ofSameKind(record[field], value)
  if (!changesMember(name, record)) $uStore(name, record)
}
