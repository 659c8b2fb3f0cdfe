/*
 * Lists the checks of the school named in the request, and refuses callers whom `isInsider`
 * doesn't accept for that school.
 */
import { refuse, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { isInsider, latest } from './boards.ts'

export const electronicCheck: Family = {
  'GET /Electronic.Check/index': ({ params, school, member }) => {
    const id = whole(params.schoolid)
    if (!isInsider(school, member, id)) refuse('没有权限查看')
    return latest(
      school.news.checks.filter(({ school_id }) => school_id === id),
      params,
    )
  },
}
