import { countOf, rank, type RankedRow } from '@/common/stat/ranking'
import { ALL_SEMESTERS, getStarttime, type Semester } from '@/common/stat/window'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'

type Publisher = { sendername?: string; total?: Loose }

export type Figures = {
  stat?: { gradename?: string; subjectid?: Loose; subjectname?: string; total?: Loose }[]
  /** The teachers. An element can also be a list of rows for the same teacher. */
  teach?: (Publisher | Publisher[])[]
}

/** The time fields of the query. If there is no past semester, "all semesters" has no limits. */
export function timeFields(range: string, past?: Semester) {
  if (range === ALL_SEMESTERS && !past) return {}
  const fields = getStarttime(past ?? range)
  return 'time_start' in fields
    ? { start_time_start: fields.time_start, start_time_end: fields.time_end }
    : fields
}

export function partsOf({ stat = [] }: Figures): { name: string; value: number }[] {
  return stat.map((row) => ({
    name: toText(stat[0].subjectid ? row.subjectname : row.gradename),
    value: countOf(row.total),
  }))
}

/** The ranking of teachers. A `limit` of 0 includes all. */
export function rankingOf({ teach = [] }: Figures, search: string, limit: number): RankedRow[] {
  const teachArr = teach
    .map((entry) => [entry].flat())
    .map((rows) => ({
      memname: rows[0]?.sendername,
      total: rows.reduce((sum, { total }) => sum + countOf(total), 0),
    }))
  return rank({ dataArr: [], teachArr }, undefined, search, limit)
}
