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
  /** a member's code, or the key of a visitor without an account */
  owner: string
  /** the host's code, or that of the unit's head */
  receptcode: string
  /** whether the visitor named the host; otherwise the head's number isn't theirs to know */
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
  /** at the gate: 0 not yet seen, 1 let in, 2 turned away */
  result: number
  result_time: number
}

export interface VisitorTables {
  /** the newest first */
  visits: Visit[]
  /** the keys handed out, each with the platform identity that it stands for */
  keys: Map<string, string>
  /** what the QR code at a unit's gate holds; a `bureauable` unit takes visits without a host */
  codes: { code: string; unit_id: number; bureauable: number }[]
}

/** Somebody who holds further positions is an ordinary host. */
export const keepsGate = ({ role_id }: Member) => role_id === '20'

export const isExpected = ({ status, result }: Visit) => status === STATUS.agreed && !result

/** The caller as `owner`; empty for somebody with neither an account nor a key that was handed out. */
export function ownerOf({ member, params, school }: OpenCall): string {
  if (member && !member.guest) return member.uniquecode
  return school.visitors.keys.has(text(params.openid)) ? text(params.openid) : ''
}

/** The form sends "image|url|name"; the time of the save goes in between. */
export function storedPhotos(sent: unknown, time: number): string {
  return list(sent)
    .map((item) => item.split('|'))
    .filter(([, url]) => url)
    .map(([, url, name = '']) => ['image', url, time, name].join('|'))
    .join(',')
}

/** The record without its owner: a visitor's key would let a host act in their name. */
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

/** In a list `visittype` is the reason in words. */
export function visitRow(school: School, visit: Visit) {
  const reason = textOf(REASONS, visit.type)
  return {
    ...visitRecord(school, visit),
    visittype: visit.visittext ? `${reason}(${visit.visittext})` : reason,
  }
}
