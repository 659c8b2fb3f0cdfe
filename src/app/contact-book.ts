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

/** The address book with all its lists, whatever came. */
export function readBook(given: ContactBook): ContactBook {
  const book = isRecord(given) ? given : {}
  return {
    ...book,
    departes: rows(book.departes),
    classes: rows(book.classes),
    groupes: rows(book.groupes),
    mems: rows(book.mems),
    stumem: rows(book.stumem),
    parmem: rows(book.parmem),
    leaders: rows(book.leaders),
    bureauers: rows(book.bureauers),
    schooles: rows(book.schooles),
    friendes: Array.isArray(book.friendes) ? book.friendes.map(toText) : [],
  }
}

/** A department below the top is shown without the names of those at the top. */
export function withShortNames(departments: ContactBook['departes'] = []): ContactBook['departes'] {
  const topNames = departments
    .filter(({ pid }) => !Number(pid))
    .map(({ username }) => toText(username))
    .sort((a, b) => b.length - a.length)
  return departments.map((department) => {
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
