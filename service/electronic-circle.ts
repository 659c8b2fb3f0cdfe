import { whole } from './fields.ts'
import { pageOf } from './operation.ts'
import type { Family } from './operation.ts'

export const electronicCircle: Family = {
  // What a school shows of itself is open to all.
  'GET /Electronic.Circle/index': {
    anyone: ({ params, school }) => {
      const posts = school.posts.filter(({ school_id }) => school_id === whole(params.schoolid))
      const newest = posts.toSorted((a, b) => b.timestamp - a.timestamp)
      return pageOf(newest, whole(params.page, 1), whole(params.limit))
    },
  },
}
