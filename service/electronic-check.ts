/*
 * Lists the rows of school.checks for the school given in schoolid, and refuses callers who fail
 * isInsider for that school before any row is read.
 */
import { isInsider, latest } from './announcements.ts'
import { whole } from './fields.ts'
import { refuse } from './operation.ts'
import type { Family } from './operation.ts'

export const electronicCheck: Family = {
  'GET /Electronic.Check/index': ({ params, school, member }) => {
    const id = whole(params.schoolid)
    if (!isInsider(school, member, id)) refuse('没有权限查看')
    return latest(
      school.checks.filter(({ school_id }) => school_id === id),
      params,
    )
  },
}
