import { split } from '@/lib/text'
import { empty, isRecord, toText } from '@/lib/utils'
import type { ContactBook, ContactMember, Open } from '@/store'

export const isStaff = (code: unknown) => toText(code).startsWith('usr')
export const isStudent = (code: unknown) => toText(code).startsWith('stu')
export const isParent = (code: unknown) => toText(code).startsWith('par')

/** Ids come as numbers or as texts; an absent one and 0 name nobody. */
export const idOf = (value: unknown) => (empty(value) ? '' : toText(value))

/** What should be a list of records, as one. */
export function rows<T>(list: T[] | undefined): T[] {
  return Array.isArray(list) ? list.filter((row) => isRecord(row)) : []
}

const sentRows = <T>(list: T[] | undefined) => (Array.isArray(list) ? rows(list) : undefined)

/** The address book with sound lists. An empty one says that nothing is left, a missing one says nothing. */
export function readBook(given: ContactBook): ContactBook {
  const book = isRecord(given) ? given : {}
  return {
    ...book,
    departes: sentRows(book.departes),
    classes: sentRows(book.classes),
    groupes: sentRows(book.groupes),
    mems: sentRows(book.mems),
    stumem: sentRows(book.stumem),
    parmem: sentRows(book.parmem),
    leaders: sentRows(book.leaders),
    bureauers: sentRows(book.bureauers),
    schooles: sentRows(book.schooles),
    friendes: Array.isArray(book.friendes) ? book.friendes.map(toText) : undefined,
  }
}

/** Whether the service has said which groups the member belongs to. */
export const tellsGroups = ({ departes, classes, groupes, friendes }: ContactBook) =>
  [departes, classes, groupes, friendes].some((list) => list !== undefined)

/** A department below the top is shown without the names of those at the top. */
export function withShortNames(departments: ContactBook['departes']): ContactBook['departes'] {
  const topNames = rows(departments)
    .filter(({ pid }) => !Number(pid))
    .map(({ username }) => toText(username))
    .sort((a, b) => b.length - a.length)
  return departments?.map((department) => {
    if (!(Number(department.pid) > 0)) return department
    const shortname = topNames.reduce((name, top) => name.replace(top, ''), toText(department.username))
    return { ...department, shortname }
  })
}

/** The member codes on duty on a weekday ("monday"), by school; a school's first one heads the duty. */
export function dutyOn(weekday: string, roster: Open[] | undefined): Map<string, string[]> {
  return new Map(rows(roster).map((row) => [toText(row.unit_id), split(row[weekday])]))
}

/** What a person's record gains by being on duty; nothing for all others. */
export function dutyMarks(code: unknown, onDuty: string[] = []): Pick<ContactMember, 'duty' | 'dutyheader'> {
  const place = onDuty.indexOf(toText(code))
  if (place < 0) return {}
  return place === 0 ? { duty: 1, dutyheader: 1 } : { duty: 1 }
}

/** The service marks people on duty too: the roster adds to that and takes nothing back. */
export function withDuty(members: ContactMember[] = [], onDuty: Map<string, string[]>): ContactMember[] {
  return members.map((member) => {
    if (member.duty === undefined || Number(member.duty) !== 0) return member
    const marks = dutyMarks(member.fromid, onDuty.get(toText(member.school_id)))
    return marks.duty ? { ...member, ...marks } : member
  })
}
