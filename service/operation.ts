import type { Fields } from './fields.ts'
import type { Live } from './live.ts'
import type { Member, School } from './seed/index.ts'

/** What an operation is handed: the caller's fields, the school's data, the connected devices. */
interface OpenCall {
  params: Fields
  school: School
  live: Live
  member?: Member
}
interface Call extends OpenCall {
  member: Member
}

/**
 * An operation returns the reply's `data`. A plain function serves signed-in members only;
 * `{ anyone }` also serves guests and people who haven't signed in.
 */
export type Operation = ((call: Call) => unknown) | { anyone: (call: OpenCall) => unknown }

/** The operations of a module family, by method and path: `'GET /Unit.Member/getSchool'`. */
export type Family = Record<`${'GET' | 'POST'} /${string}`, Operation>

export interface Envelope {
  status: number | string
  msg: string
  data?: unknown
  token?: string
}

/** Thrown to refuse a call; people read the message. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status: Envelope['status'] = 400,
  ) {
    super(message)
  }
}

export function refuse(message: string): never {
  throw new Refusal(message)
}

/** A reply that signs somebody in carries the token beside its data. */
export class SignedIn {
  constructor(
    readonly data: unknown,
    readonly token: string,
    readonly member: Member,
  ) {}
}

/** A reply that tells the person how it went. */
export class Done {
  constructor(
    readonly msg: string,
    readonly data: unknown = '',
  ) {}
}

/** One page of a list, as the paged lists of the app ask for it. */
export function pageOf<T>(rows: T[], page: number, limit: number) {
  const first = limit > 0 ? (Math.max(page, 1) - 1) * limit : 0
  return { rows: rows.slice(first, limit > 0 ? first + limit : undefined), total: rows.length }
}
