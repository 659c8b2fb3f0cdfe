import { idOf, isParent } from '@/app/contact-book'
import { findGroup } from '@/app/chat-open'
import { guardiansOf } from '@/common/contacts'
import { sameId } from '@/common/list'
import { empty, parse, toText } from '@/lib/utils'
import { state, type ContactMember, type Open } from '@/store'

const byCode = (people: ContactMember[] = [], code = '') =>
  people.find(({ fromid }) => code && fromid === code)

/** Finds a person: a direct contact, a member of the group `gid`, or a guardian of its student `stuid`. */
export function findPerson({
  mid,
  gid,
  stuid,
}: {
  mid?: string
  gid?: string
  stuid?: string
}): ContactMember | undefined {
  if (!gid) return byCode(state.vuex_list, mid)
  const members = findGroup(gid)?.teleList
  if (!isParent(mid)) return byCode(members, mid)
  const student = byCode(members, stuid)
  if (!student) return undefined
  const guardian = guardiansOf(student).find(({ info }) => info.fromid === mid)
  // For others than staff, the class doesn't contain the guardians' records, but their contact book may.
  if (!guardian) return byCode(state.vuex_contact.parmem, mid)
  const { info, relation, rank } = guardian
  return { ...info, username: `${toText(info.username)}(${toText(student.username)}${relation || rank})` }
}

export function getSchool({ school_id, level, school_name }: ContactMember): string {
  const { school, schoolArr, bureau } = state.vuex_user
  const known = [...parse<Open[]>(schoolArr, []), school].find(
    (unit) => unit && sameId(unit.id, idOf(school_id)),
  )
  return toText(known?.name || (!empty(level) && parse<Open>(bureau, {}).name) || school_name)
}
