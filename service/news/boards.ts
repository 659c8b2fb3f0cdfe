import { isStaff, pageOf, schoolsBelow } from '../core/index.ts'
import type { Fields, Member, School } from '../core/index.ts'
import type { Announcement } from './seed.ts'

/** Staff of the school itself; a bureau looks into those below it. */
export function isInsider(school: School, member: Member | undefined, school_id: number): boolean {
  if (!member || member.guest || !isStaff(member)) return false
  return (
    member.school_id === school_id ||
    schoolsBelow(school, member.school_id).some(({ id }) => id === school_id)
  )
}

/** One page of what a unit told, the newest first. */
export function latest<T extends Announcement>(announcements: T[], params: Fields) {
  const sorted = announcements.toSorted((a, b) => b.create_time - a.create_time)
  const rows = sorted.map(({ open: _, ...announcement }) => announcement)
  return pageOf(rows, params)
}
