import { randomBytes } from 'node:crypto'
import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'

/** A session: a member signed in on a device. */
export interface Session {
  member: Member
  token: string
  /** when the token was created */
  since: number
}

const TOKEN_LIFE = 12 * 3600 * 1000
/** In ms. How long the old token remains valid after a renewal, as another tab may be using it. */
const RESPITE = 10 * 60 * 1000

const isOld = ({ since }: Session, age: number) => Date.now() - since > age

const freshToken = () => ({ token: randomBytes(24).toString('hex'), since: Date.now() })

export function openSession(school: School, member: Member): Session {
  const session = { member, ...freshToken() }
  school.sessions.set(session.token, session)
  return session
}

export function sessionOf(school: School, token: string): Session | undefined {
  const session = school.sessions.get(token)
  if (session && session.token !== token && isOld(session, RESPITE)) {
    school.sessions.delete(token)
    return undefined
  }
  return session
}

export const isDue = (session: Session) => isOld(session, TOKEN_LIFE)

/** Gives a session a new token. The old one remains valid for a while. */
export function renew(school: School, session: Session) {
  const { token: old } = session
  endSession(school, session)
  Object.assign(session, freshToken())
  for (const token of [old, session.token]) school.sessions.set(token, session)
}

export function endSession(school: School, ended: Session) {
  for (const [token, session] of school.sessions) if (session === ended) school.sessions.delete(token)
}
