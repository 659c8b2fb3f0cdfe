import type { Fields } from './fields.ts'
import type { Live } from './live.ts'
import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'
import type { Session } from './sessions.ts'

/** What an operation is handed: the caller's fields, the school's data, the connected devices. */
export interface OpenCall {
  params: Fields
  school: School
  live: Live
  /** the service's address as the caller reached it: "http://127.0.0.1:5173" */
  origin: string
  member?: Member
  session?: Session
}
export interface Call extends OpenCall {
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
  msg: string | Fields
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
    readonly session: Session,
  ) {}
}

/** A reply with a `msg`; the fields of `beside` stand next to `status`, or replace it. */
export class Done {
  constructor(
    readonly msg: string,
    readonly data: unknown = '',
    readonly beside: Fields = {},
  ) {}
}

/** A reply that goes out as it is given, such as one whose `msg` is a record. */
export class Verbatim {
  constructor(readonly envelope: Envelope) {}
}
