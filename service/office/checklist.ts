/*
 * Serves the office checklist, as a list or one entry at a time. Both operations start from
 * `readable`, which refuses everyone but staff and keeps to the rows of the caller's school.
 */
import { calendar, found, isStaff, ofMySchool, pageOf, passes, refuse, text } from '../core/index.ts'
import type { Call, Family } from '../core/index.ts'

const readable = ({ member, school }: Call) =>
  isStaff(member) ? ofMySchool(school.office.checklist, member) : refuse('校务清单仅限教职工查看')

export const electronicTasklist: Family = {
  'GET /Electronic.Tasklist/index': (call) => {
    const { params } = call
    const search = text(params.search)
    // The date filter is compared with the year alone, and the search text may occur in either the
    // title or the author.
    const rows = readable(call).filter(
      ({ create_time, title, author }) =>
        passes(params.date, calendar(create_time).year) &&
        (title.includes(search) || author.includes(search)),
    )
    return pageOf(rows, params)
  },

  'GET /Electronic.Tasklist/view': (call) => found(readable(call), call.params.id, '清单不存在'),
}
