import { attempt, isRecord, stringify } from '@/lib/utils'
import type { Open } from '@/store'

/** A message from the service. An invalid one is treated as empty. */
export interface Frame {
  type: string
  /** The data as an object; {} if it is something else. */
  data: Open
  /** The original data, since some types only send a word. */
  word: unknown
  /** The connection that sent it. In a greeting, it is this one. */
  fromclient: string
  /** The delivery id. */
  unique: string
}

/** Field names that could be used to change all objects. */
const UNSAFE_NAMES = ['__proto__', 'constructor', 'prototype']

const withoutUnsafe = (name: string, value: unknown) => (UNSAFE_NAMES.includes(name) ? undefined : value)

/** Parses JSON or copies data from outside, without these names at any depth. Returns null if it isn't valid JSON. */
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
