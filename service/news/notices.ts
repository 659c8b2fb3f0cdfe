/*
 * Lists the announcements of one school to anyone: its insiders get all of them, everybody else
 * only those marked open.
 */
import { whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { isInsider, latest } from './boards.ts'

export const electronicNotice: Family = {
  'GET /Electronic.Notice/index': {
    anyone: ({ params, school, member }) => {
      const id = whole(params.schoolid)
      const all = school.news.announcements.filter(({ school_id }) => school_id === id)
      return latest(isInsider(school, member, id) ? all : all.filter(({ open }) => open), params)
    },
  },
}
