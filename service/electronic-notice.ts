/*
 * Lists a school's announcements to anyone, but callers who fail isInsider for that school get
 * just the rows marked open, filtered out before latest applies the parameters.
 */
import { isInsider, latest } from './announcements.ts'
import { whole } from './fields.ts'
import type { Family } from './operation.ts'

export const electronicNotice: Family = {
  'GET /Electronic.Notice/index': {
    anyone: ({ params, school, member }) => {
      const id = whole(params.schoolid)
      const all = school.announcements.filter(({ school_id }) => school_id === id)
      return latest(isInsider(school, member, id) ? all : all.filter(({ open }) => open), params)
    },
  },
}
