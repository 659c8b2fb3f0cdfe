/**
 * Finding and labelling people of the address book.
 *
 *   const found = mems.filter((member) => matches(member, searchValue))
 *   <ContactCell v-for="member in found" :member="member" @click="…" />
 */
import type { CSSProperties } from 'vue'
import { split } from '@/lib/text'
import { getSystem } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import { state, type ContactGroup, type ContactMember, type Loose } from '@/store'
import { sameId } from './list'

export const SEARCH_HINT = '搜索值班,姓名,手机号或职务'

const ON_DUTY = '值班'
const HEAD_TEACHER = 5
const SUBJECT_TEACHER = 7
const CLASS_GROUP = 2

const isNumber = (text: string) => !Number.isNaN(Number(text))

function isNamed({ mobile, username }: ContactMember, text: string): boolean {
  return isNumber(text) ? toText(mobile) === text : toText(username).includes(text)
}

/** The class with its people. A department or chat group may have the same id. */
export const groupOfClass = (classid?: Loose): ContactGroup | undefined =>
  state.vuex_group.find(({ id, grouptype }) => sameId(id, classid) && Number(grouptype) === CLASS_GROUP)

/** Finds a member of the own school or bureau, or of those that work with it. */
export function findStaff(code: unknown): ContactMember | undefined {
  const { mems = [], leaders = [], bureauers = [] } = state.vuex_contact
  return [...mems, ...leaders, ...bureauers].find(({ fromid }) => sameId(fromid, code))
}

/** Whether the member teaches the class as a guest from another school, and so can only publish to it. */
export function isGuestTeacher(school_id: unknown): boolean {
  const own = state.vuex_contact.mems?.find(({ fromid }) => fromid === state.vuex_user.userInfo?.uniquecode)
  return !!own && !empty(school_id) && !sameId(own.school_id, school_id)
}

/** "值班" finds who is on duty, digits a whole mobile number, other text a part of a name or a whole position. */
export function matches(member: ContactMember, search: string, withGuardians = false): boolean {
  const text = search.trim()
  if (empty(text)) return true
  if (text === ON_DUTY) return Number(member.duty) === 1
  const people = withGuardians ? [member, member.firstinfo, member.secondinfo] : [member]
  if (people.some((person) => person && isNamed(person, text))) return true
  return !isNumber(text) && split(member.role_name).includes(text)
}

/** A member's positions as a comma list, or their role in a class. */
export function positionsOf({ role, role_name, note }: ContactMember): string {
  if (Number(role) === HEAD_TEACHER) return '班主任'
  return Number(role) === SUBJECT_TEACHER ? `${toText(note)}老师` : toText(role_name)
}

export const getRole = (member: ContactMember) => split(positionsOf(member)).slice(0, 2).join()

export function getHeader({ header, role }: ContactMember): CSSProperties {
  return Number(header) === 1 || Number(role) === HEAD_TEACHER ? { color: '#ff9900', fontWeight: 600 } : {}
}

export function getDuty({ duty, dutyheader }: ContactMember): CSSProperties {
  if (Number(duty) !== 1) return {}
  const isHead = !empty(dutyheader) && !empty(state.vuex_user.duty)
  return { color: isHead ? '#fa3534' : '#19be6b', fontWeight: 600 }
}

/** Whether the app runs on a computer, which can't make calls. */
export const getpc = () => getSystem('os', 'windows,mac,linux')

/** A student's guardians, each with the relation and the text to show if there is none. */
export function guardiansOf({ firstinfo, secondinfo, first_relation, second_relation }: ContactMember) {
  return [
    { info: firstinfo, relation: toText(first_relation), rank: '第一监护人' },
    { info: secondinfo, relation: toText(second_relation), rank: '第二监护人' },
  ].flatMap(({ info, ...place }) => (info ? { info, ...place } : []))
}
