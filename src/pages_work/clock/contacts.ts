import { split } from '@/lib/text'
import { state } from '@/store'

const contactOf = (code?: string) =>
  code ? state.vuex_contact.mems?.find(({ uniquecode }) => uniquecode === code) : undefined

export const getName = (code?: string) => contactOf(code)?.username ?? ''

/** A member's name, picture and department; empty texts if they aren't in the contact book. */
export function cardOf(code: string): { username: string; avatar: string; departname: string } {
  const { username = '', avatar = '', depart_id } = contactOf(code) ?? {}
  const departname = split(depart_id)
    .map((id) => state.vuex_contact.departes?.find((depart) => String(depart.id) === id))
    // Departments at the top level have no short name.
    .map((depart) => depart?.shortname || depart?.username)
    .map((shortname) => (shortname ? `${shortname} ` : ''))
    .join('')
  return { username, avatar, departname }
}
