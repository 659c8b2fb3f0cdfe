/*
 * Builds the list of subject teachers from a class's chat group, matching each note with the name
 * of a known subject.
 */
import { subjectChoices } from '@/common/choices'
import type { ContactGroup, Loose } from '@/store'

export type Teacher = {
  memid?: Loose
  username?: string
  subject_name?: string
  subject_id?: Loose
  role?: Loose
}

export type TaughtClass = {
  id?: Loose
  classname?: string
  year?: Loose
  grade_id?: Loose
  teaches?: Teacher[]
}

/**
 * Sorting by role puts 5 before 7, which is how the head teacher comes first.
 */
const TEACHER_ROLES = [5, 7]

/**
 * Sorts a copy, so the caller's list keeps its order.
 */
export const headFirst = (teachers: Teacher[]) =>
  [...teachers].sort((a, b) => Number(a.role) - Number(b.role))

/** The teachers of a class who teach a subject, taken from its chat group. */
export function teachersOf(group?: ContactGroup): Teacher[] {
  const subjects = subjectChoices()
  const teachers = (group?.teleList ?? []).flatMap(({ memid, username, role, note }) => {
    const subject = subjects.find(({ text }) => text === note)
    // The note must equal the subject's name exactly; an empty array makes `flatMap` drop the
    // member.
    if (!subject || !TEACHER_ROLES.includes(Number(role))) return []
    return { memid, username, role: Number(role), subject_name: subject.text, subject_id: subject.value }
  })
  return headFirst(teachers)
}
