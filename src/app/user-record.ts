import { $base } from '@/config/base'
import { check, empty, parse } from '@/lib/utils'
import type { Open, User } from '@/store'

/** Fields of the device or school that are kept when the member changes, as "field" or "field|default value". */
const KEPT =
  'tabshow#pushid#uniqueid#vibrate#ringtone#download#role|teach#config#configcode#configdue#leave#ver#notice#help#agree' +
  '#clockable#clockmessage#clockSearchList#grade#subject#userArr#checked#version#port#dictionary'

const WORDS: Record<string, unknown> = { true: true, false: false }

const EDITION_ROLES: Record<string, string> = { Pellaby: 'teach', Dorrimel: 'parent' }

/** Converts a value to a list. The service may send JSON text, or an object with numbers as keys. */
export function listOf(value: unknown): Open[] {
  return Object.values(parse<object>(value, [])).filter((entry) => !empty(entry))
}

export function settingsOf(value: unknown): Open {
  const settings = parse<Open>(value, {})
  return check(settings, 'quote') ? settings : {}
}

function blanks({ school }: User): User {
  return {
    flag: 'leave',
    errMsg: '',
    token: '',
    userInfo: {},
    school: $base.mainid || empty(school) ? { id: $base.mainid } : parse(school, {}),
    leave: [],
    depart: [],
    classArr: [],
    openid: '',
    port: 'school',
  }
}

function pick(user: User, items: string): [field: string, value: unknown][] {
  return items.split('#').flatMap((item) => {
    const [field, otherwise = ''] = item.split('|')
    const value = user[field] || (WORDS[otherwise] ?? otherwise)
    return field && value !== '' ? [[field, value]] : []
  })
}

/** Decodes settings sent as JSON text. Not for the fields in `keep`: a password may look like JSON. */
const decoded = (value: unknown) => (check(value, 'jsonstring') ? parse(value) : value)

function keptOf(user: User, keep: string): Open {
  const settings = pick(user, KEPT).map(([field, value]) => [field, decoded(value)])
  return Object.fromEntries([...settings, ...pick(user, keep)])
}

/** The user record after signing out. `keep` names further fields to keep; null keeps none at all. */
export function signedOut(user: User, keep: string | null): User {
  const blank = Object.entries(blanks(user)).filter(([field]) => field in user)
  const record: User = { ...Object.fromEntries(blank), ...(keep === null ? {} : keptOf(user, keep)) }
  // The member's own folder isn't for others on the same device.
  if (record.download) record.download = $base.download
  const role = EDITION_ROLES[$base.softname]
  return role ? { ...record, role } : record
}
