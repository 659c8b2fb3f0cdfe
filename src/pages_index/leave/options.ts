/** The options in the selects of the application form. */
import { isStudent } from '@/app/contact-book'
import { ownChildren } from '@/app/membership'
import { sameId } from '@/common/list'
import { rowsIn } from '@/common/stored'
import { includes } from '@/lib/arr'
import { empty, toText } from '@/lib/utils'
import { state, type ContactGroup, type ContactMember } from '@/store'
import { departmentOf, headsClass } from './chain'
import { LEAVE_CLASSES, type LeaveClass } from './record'

export interface Option<Item> {
  value: string
  text: string
  item: Item
}

const optionOf = <Item>(item: Item, value: unknown, text: unknown): Option<Item> => ({
  value: toText(value),
  text: toText(text),
  item,
})

const isStaff = () => state.vuex_user.role === 'teach'

/** The option with this value, or the first one. */
export const preselected = <Item>(options: Option<Item>[], value: string): Option<Item> | undefined =>
  options.find((option) => option.value === value) ?? options.at(0)

export function classOptions(): Option<ContactGroup>[] {
  return (state.vuex_contact.classes ?? [])
    .filter((item) => !isStaff() || headsClass(item))
    .map((item) => optionOf(item, item.id, item.username || item.classname))
    .sort((a, b) => Number(a.value) - Number(b.value))
}

export function departmentOptions(): Option<ContactGroup>[] {
  const { depart = [], userInfo } = state.vuex_user
  return depart
    .filter(({ id }) => empty(userInfo?.departid) || includes(id, toText(userInfo?.departid)))
    .map((item) => optionOf(item, item.id, item.shortname || item.username))
}

/** The department of a class. Its head teacher may belong to another one. */
export function departmentOfClass(classitem?: ContactGroup): ContactGroup | undefined {
  const { depart = [] } = state.vuex_user
  const own = depart.find(({ id }) => sameId(id, classitem?.depart_id))
  return own ?? (depart.length && isStaff() ? departmentOf(classitem?.depart_id) : undefined)
}

export function typeOptions(leaveclass: LeaveClass): { value: string; text: string }[] {
  return rowsIn(state.vuex_user.dictionary)
    .filter(({ datagroup }) => datagroup === LEAVE_CLASSES[leaveclass].datagroup)
    .map(({ id, dataalias, datavalue }) => ({ value: toText(id), text: toText(dataalias || datavalue) }))
}

/** Only the signed-in member. */
export function ownOptions(): Option<ContactMember>[] {
  const own = state.vuex_user.userInfo
  return own?.uniquecode ? [optionOf(own, own.uniquecode, own.name)] : []
}

/** The people for whom a member can apply. Families' contact books also contain classmates, who aren't among them. */
function askers(): ContactMember[] {
  const { stumem = [] } = state.vuex_contact
  const { uniquecode } = state.vuex_user.userInfo ?? {}
  if (isStaff()) return stumem
  return isStudent(uniquecode) ? stumem.filter(({ fromid }) => fromid === uniquecode) : ownChildren()
}

/** The students of a class. For staff, `ofItsSchool` leaves out those from other schools. */
export function studentOptions(classitem: ContactGroup, ofItsSchool: boolean): Option<ContactMember>[] {
  return askers()
    .filter(({ classes }) => rowsIn(classes).some(({ class_id }) => sameId(class_id, classitem.id)))
    .filter(({ school_id }) => !ofItsSchool || !isStaff() || sameId(school_id, classitem.school_id))
    .map((item) => optionOf(item, item.fromid, item.username))
}
