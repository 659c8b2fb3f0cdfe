import { classesOf, isStaff, moment, ofMySchool, text } from '../core/index.ts'
import type { Call, SchoolClass } from '../core/index.ts'
import { letterAbout, wordsOf } from '../mailbox/class-day.ts'

/** A parent's like. There is at most one for each class and day. */
export interface Like {
  classcode: string
  /** the start of the day */
  day: number
  memcode: string
}

/** Identifies a class's day in the letters of the mailbox. */
export const dayKey = ({ fromid }: SchoolClass, day: number) => `${fromid} ${day}`

export function likesOf({ school }: Call, { fromid }: SchoolClass, day: number): Like[] {
  return school.classroom.likes.filter((like) => like.classcode === fromid && like.day === day)
}

/** The likes for a day, and the caller's own suggestion. */
export function parentEntries(call: Call) {
  const { school, member, params } = call
  const readable = [
    ...classesOf(school, member),
    ...(isStaff(member) ? ofMySchool(school.classes, member) : []),
  ]
  const asked = readable.find(({ fromid }) => fromid === text(params.classcode))
  const day = moment(params.date)
  if (!asked || !day) return []
  const hits = likesOf(call, asked, day).length
  const letter = letterAbout(call, dayKey(asked, day))
  const own = letter && { suggester: member.uniquecode, suggest: wordsOf(letter) }
  return hits || own ? [{ hits, ...own }] : []
}
