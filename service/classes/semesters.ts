import { ofMySchool, pageOf, termAt } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export const semesters: Family = {
  // All of them, the newest first: the app sends `limit` 1, yet chooses among the rows.
  'GET /Unit.Semester/index': ({ member, school }) => {
    const rows = ofMySchool(school.semesters, member).sort((a, b) => b.starttime - a.starttime)
    return { ...pageOf(rows, {}), ...termAt(school.clock.now()) }
  },
}
