import { list, memberOf, text, textOf } from '../core/index.ts'
import type { Member, OpenCall, School } from '../core/index.ts'

export const STATUS = { pending: 0, agreed: 1, refused: 2 }

export const REASONS = ['业务', '应聘', '拜访', '家长', '其他'].map((text, at) => ({
  value: `${53 + at}`,
  text,
}))

export interface Visit {
  id: number
  school_id: number
  /** the code of a member, or the key of a visitor without an account */
  owner: string
  /** the code of the host, or of the unit's head */
  receptcode: string
  /** whether the visitor chose the host; if not, they can't see the head's phone number */
  hasHost: boolean
  /** a value of `REASONS` */
  type: string
  visittext: string
  name: string
  tel: string
  car: string
  number: number
  /** "image|url|time|name", joined by "," */
  photo: string
  start_time: number
  create_time: number
  status: number
  /** what happened at the gate: 0 not there yet, 1 let in, 2 refused */
  result: number
  result_time: number
}

export interface VisitorTables {
  /** newest first */
  visits: Visit[]
  /** keys of visitors without an account, each with their identity on the platform */
  keys: Map<string, string>
  /** the QR codes at the units' gates; visits to a `bureauable` unit don't need a host */
  codes: { code: string; unit_id: number; bureauable: number }[]
}

/** Whether a member only works at the gate. With further positions, they are treated like other hosts. */
export const keepsGate = ({ role_id }: Member) => role_id === '20'

export const isExpected = ({ status, result }: Visit) => status === STATUS.agreed && !result

/** The value of `owner` for the caller; '' if they have neither an account nor a valid key. */
export function ownerOf({ member, params, school }: OpenCall): string {
  if (member && !member.guest) return member.uniquecode
  return school.visitors.keys.has(text(params.openid)) ? text(params.openid) : ''
}

/** Adds the time to new photos, which the form sends as "image|url|name". */
export function storedPhotos(sent: unknown, time: number): string {
  return list(sent)
    .map((item) => item.split('|'))
    .filter(([, url]) => url)
    .map(([, url, name = '']) => ['image', url, time, name].join('|'))
    .join(',')
}

/** The visit without its owner: with a visitor's key, a host could act in their name. */
export function visitRecord(school: School, visit: Visit) {
  const { name = '', mobile = '' } = memberOf(school, visit.receptcode) ?? {}
  return {
    ...visit,
    owner: undefined,
    visittype: visit.type,
    recept: name,
    recepttel: visit.hasHost ? mobile : '',
    result_time: visit.result_time || '',
  }
}

/** A visit as a list row, in which `visittype` is the reason as text. */
export function visitRow(school: School, visit: Visit) {
  const reason = textOf(REASONS, visit.type)
  return {
    ...visitRecord(school, visit),
    visittype: visit.visittext ? `${reason}(${visit.visittext})` : reason,
  }
}
