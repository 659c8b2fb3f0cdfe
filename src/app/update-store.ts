import { check, empty, isRecord, parse } from '@/lib/utils'
import { $uStore, isStoreName, state, valueAt, type Open } from '@/store'
import { harmless } from './socket-frame'

const isNested = (value: unknown) => typeof value === 'object' && value !== null

/** The new value as the kind that the field had, which screens rely on; the old value where that can't be. */
function ofSameKind(before: unknown, value: unknown): unknown {
  if (before === undefined || before === null) return value
  if (typeof value === 'number' && typeof before === 'string') return String(value)
  if (typeof before === 'string') return typeof value === 'string' ? value : before
  if (!isNested(before)) return isNested(value) ? before : value
  const after = parse<unknown>(harmless(value), null)
  if (check(after) !== check(before)) return before
  return Array.isArray(after) ? after.filter((row) => row !== null) : after
}

/** Only a sign-in or a sign-out changes who the member is. */
function changesMember(name: string, record: Open): boolean {
  const member = name === 'vuex_user' ? record.userInfo : name === 'vuex_user.userInfo' && record
  return isRecord(member) && member.uniquecode !== state.vuex_user.userInfo?.uniquecode
}

/** Puts fields that the service sent into a record that the store already has. */
export function updateStore(name: unknown, fields: unknown): void {
  if (typeof name !== 'string' || !isStoreName(name) || !isRecord(fields)) return
  const held = valueAt(name)
  if (!isRecord(held) || empty(held)) return
  const record: Open = parse(held, {})
  for (const [field, value] of Object.entries(fields)) record[field] = ofSameKind(record[field], value)
  if (!changesMember(name, record)) $uStore(name, record)
}
