import { pageOf, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'

export const electronicCircle: Family = {
  // What a school shows of itself is open to all.
  'GET /Electronic.Circle/index': {
    anyone: ({ params, school }) => {
      const posts = school.news.posts.filter(({ school_id }) => school_id === whole(params.schoolid))
      const newest = posts.toSorted((a, b) => b.timestamp - a.timestamp)
      return pageOf(newest, params)
    },
  },
}
