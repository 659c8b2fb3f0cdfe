import { child } from '@/lib/rows'
import { empty, toText } from '@/lib/utils'
import type { ChatIdentity, ContactGroup, Open } from '@/store'

/** The person or group that a chat is with. */
export interface ChatTarget extends ChatIdentity {
  id: string
  type: 'friend' | 'group'
  username: string
}

const GROUP_FIELDS = 'headercode,header,mastercode,masterid'
const PERSON_FIELDS = 'gender,role_id,role_name'

function filled(record: Open, fields: string): Open {
  return Object.fromEntries(Object.entries(child(record, fields)).filter(([, value]) => !empty(value)))
}

/** Whom to chat with, for a record of a person, group or conversation; false if no chat is possible. */
export function chatTarget(record: Open, groups: ContactGroup[]): ChatTarget | false {
  const id = toText(record.fromid || record.id)
  const username = toText(record.shortname || record.username)
  if (empty(id) || empty(username)) return false
  const target = { id, username, avatar: toText(record.avatar) }
  if (/^(usr|par|stu)/.test(id)) return { ...target, type: 'friend', ...filled(record, PERSON_FIELDS) }
  const group = groups.find(({ fromid }) => toText(fromid) === id) ?? {}
  return { ...target, type: 'group', ...filled(group, GROUP_FIELDS) }
}
