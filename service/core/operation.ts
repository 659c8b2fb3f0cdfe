import type { Fields } from './fields.ts'
import type { Live } from './live.ts'
import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'
import type { Session } from './sessions.ts'

/** The arguments of an operation: the request's fields, the school's data and the connected devices. */
export interface OpenCall {
  params: Fields
  school: School
  live: Live
  /** the service's address as used by the caller, such as "http://127.0.0.1:5173" */
  origin: string
  member?: Member
  session?: Session
}
export interface Call extends OpenCall {
  member: Member
}

/**
 * An operation returns the reply's `data`. A plain function is only for signed-in members; `{ anyone }` is also for
 * guests and people who aren't signed in.
 */
export type Operation = ((call: Call) => unknown) | { anyone: (call: OpenCall) => unknown }

/** A group of operations by method and path, such as `'GET /Unit.Member/getSchool'`. */
export type Family = Record<`${'GET' | 'POST'} /${string}`, Operation>

export interface Envelope {
  status: number | string
  msg: string | Fields
  data?: unknown
  token?: string
}

/** Throw this to refuse a request. Users see the message. */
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

/** The reply to a sign-in, which has a token besides its data. */
export class SignedIn {
  constructor(
    readonly data: unknown,
    readonly session: Session,
  ) {}
}

/** A reply with a `msg`. The fields in `beside` are added next to `status`, or replace it. */
export class Done {
  constructor(
    readonly msg: string,
    readonly data: unknown = '',
    readonly beside: Fields = {},
  ) {}
}

/** A reply that is sent as it is, such as one whose `msg` is an object. */
export class Verbatim {
  constructor(readonly envelope: Envelope) {}
}
