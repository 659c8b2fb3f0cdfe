import { split } from '@/lib/text'
import { empty, isRecord, toText } from '@/lib/utils'
import type { ContactBook, ContactMember, Open } from '@/store'

export const isStaff = (code: unknown) => toText(code).startsWith('usr')
export const isStudent = (code: unknown) => toText(code).startsWith('stu')
export const isParent = (code: unknown) => toText(code).startsWith('par')

/** An id as text; '' if it is missing or 0. */
export const idOf = (value: unknown) => (empty(value) ? '' : toText(value))

/** A list's records; empty if it isn't a list. */
export function rows<T>(list: T[] | undefined): T[] {
  return Array.isArray(list) ? list.filter((row) => isRecord(row)) : []
}

const sentRows = <T>(list: T[] | undefined) => (Array.isArray(list) ? rows(list) : undefined)

/**
 * The contact book with valid lists. Missing ones stay missing: unlike an empty list, they don't mean that there is
 * nobody.
 */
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

/** Whether the contact book contains the member's groups. */
export const tellsGroups = ({ departes, classes, groupes, friendes }: ContactBook) =>
  [departes, classes, groupes, friendes].some((list) => list !== undefined)

/** Removes the top departments' names from the names of departments below them. */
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

/** The codes of the members on duty on a weekday such as "monday", by school. The first one is in charge. */
export function dutyOn(weekday: string, roster: Open[] | undefined): Map<string, string[]> {
  return new Map(rows(roster).map((row) => [toText(row.unit_id), split(row[weekday])]))
}

/** The fields that mark a person as being on duty; empty for others. */
export function dutyMarks(code: unknown, onDuty: string[] = []): Pick<ContactMember, 'duty' | 'dutyheader'> {
  const place = onDuty.indexOf(toText(code))
  if (place < 0) return {}
  return place === 0 ? { duty: 1, dutyheader: 1 } : { duty: 1 }
}

/** Marks the members on duty. Marks set by the service are kept. */
export function withDuty(members: ContactMember[] = [], onDuty: Map<string, string[]>): ContactMember[] {
  return members.map((member) => {
    if (member.duty === undefined || Number(member.duty) !== 0) return member
    const marks = dutyMarks(member.fromid, onDuty.get(toText(member.school_id)))
    return marks.duty ? { ...member, ...marks } : member
  })
}
