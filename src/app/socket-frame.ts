import { attempt, isRecord, stringify } from '@/lib/utils'
import type { Open } from '@/store'

/** What the service sends, whatever came in: a broken frame is one with nothing in it. */
export interface Frame {
  type: string
  /** The data as a record of its own; {} when it is none. */
  data: Open
  /** The data as it came: some types bring a mere word. */
  word: unknown
  /** The sending connection; in a greeting one's own. */
  fromclient: string
  /** Delivery id. */
  unique: string
}

/** By these a field could reach every other record. */
const UNSAFE_NAMES = ['__proto__', 'constructor', 'prototype']

const withoutUnsafe = (name: string, value: unknown) => (UNSAFE_NAMES.includes(name) ? undefined : value)

/** What came from outside, or the text of it, without those names at any depth; null for what is no JSON. */
export function harmless(data: unknown): unknown {
  return attempt<unknown>(() => JSON.parse(stringify(data), withoutUnsafe), null)
}

function recordOf(data: unknown): Open {
  const record = harmless(data)
  return isRecord(record) ? record : {}
}

const idOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

export function readFrame(raw: unknown): Frame {
  const { type, data, fromclient, unique } = isRecord(raw) ? raw : {}
  return {
    type: idOf(type),
    data: recordOf(data),
    word: data,
    fromclient: idOf(fromclient),
    unique: idOf(unique),
  }
}
