import { calendar, foundInMySchool, ofMySchool, pageOf, passes, text } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export const electronicTasklist: Family = {
  'GET /Electronic.Tasklist/index': ({ params, member, school }) => {
    const search = text(params.search)
    const rows = ofMySchool(school.office.checklist, member).filter(
      ({ create_time, title, author }) =>
        passes(params.date, calendar(create_time).year) &&
        (title.includes(search) || author.includes(search)),
    )
    return pageOf(rows, params)
  },

  'GET /Electronic.Tasklist/view': ({ params, member, school }) =>
    foundInMySchool(school.office.checklist, params.id, member, '清单不存在'),
}
