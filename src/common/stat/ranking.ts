// Turns a statistic's reply into a ring chart and a ranking.
import { groupBy } from '@/lib/arr'
import type { Reply } from '@/lib/http'
import { split } from '@/lib/text'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { sameId } from '../list'
import { rowsIn } from '../stored'

export type StatRow = {
  memname?: string
  total?: Loose
  /** How many of `total` were used. */
  totaled?: Loose
  memid?: Loose
  memcode?: string
  type?: Loose
  status?: Loose
  gradeid?: Loose
  grade_ids?: string
  subject_ids?: string
}

export type RankedRow = StatRow & { total: number; totaled: number }

/** What a segment of the ring stands for. */
export type Label = { key: Loose; name: string }
type Category = Label & { value: number }

export interface Figures {
  /** The segments of the ring. */
  dataArr: Category[]
  /** The rows of the ranking, before filtering and merging. */
  teachArr: StatRow[]
  /** Whether a row belongs to a segment. Without it, tapping a segment doesn't filter the ranking. */
  belongs?: (row: StatRow, category: Label) => boolean
  mergeBy?: keyof StatRow
}

export interface StatTab {
  name: string
  /** The sub-tabs. The one named `STAGE_KEY` lets the user choose a school stage. */
  keys?: string[]
  /** Whether the time range "本次", the current round of enrolment, is offered. */
  hasRound?: boolean
  /** Whether rows also state how many were used, and are ranked by that first. */
  countsUse?: boolean
  load(params: object, optIndex: number): Promise<Reply<unknown>>
  /** Converts the reply's `data`. Not called if that is empty. */
  read(data: never, optIndex: number): Figures
}

export const STAGE_KEY = '学段'

export const NO_FIGURES: Figures = { dataArr: [], teachArr: [] }

export const LIMITS = [
  { value: 10, text: '前10名' },
  { value: 20, text: '前20名' },
  { value: 50, text: '前50名' },
  { value: 0, text: '全部' },
]

/** The lengths to choose from for a ranking with this number of rows. */
export const limitsFor = (rows: number) =>
  LIMITS.filter(({ value }) => value <= Math.max(rows, LIMITS[0].value))

export const countOf = (value: unknown): number => Math.trunc(Number(value)) || 0

const sumOf = (rows: StatRow[]): number => rows.reduce((sum, { total }) => sum + countOf(total), 0)

export const labelsOf = (names: string[], first = 0): Label[] =>
  names.map((name, at) => ({ key: first + at, name }))

export const has =
  (field: keyof StatRow) =>
  (row: StatRow, { key }: Label) =>
    sameId(row[field], key)

/** Whether two comma lists have an id in common. */
export const shares =
  (field: keyof StatRow) =>
  (row: StatRow, { key }: Label) =>
    split(toText(row[field])).some((id) => split(toText(key)).some((wanted) => sameId(id, wanted)))

/** Makes a segment for each label with a count above 0. */
export function tally(labels: Label[], rows: StatRow[], belongs: NonNullable<Figures['belongs']>): Figures {
  const teachArr = rowsIn(rows)
  const dataArr = labels
    .map((label) => ({ ...label, value: sumOf(teachArr.filter((row) => belongs(row, label))) }))
    .filter(({ value }) => value)
  return { dataArr, teachArr, belongs }
}

/** Names the rows after these labels rather than after people. */
export const namedBy = (field: keyof StatRow, labels: Label[], rows: StatRow[]): StatRow[] =>
  rowsIn(rows).map((row) => ({
    ...row,
    memname: labels.find(({ key }) => sameId(key, row[field]))?.name ?? row.memname,
  }))

export const merged = (rows: StatRow[], field: keyof StatRow): StatRow[] =>
  Object.values(groupBy(rows, field)).map((group) => ({ ...group[0], total: sumOf(group) }))

/** The rows to show. A `limit` of 0 shows all of them. */
export function rank(
  { teachArr, belongs, mergeBy }: Figures,
  segment: Label | undefined,
  search: string,
  limit: number,
): RankedRow[] {
  const found = teachArr
    .filter((row) => !segment || !belongs || belongs(row, segment))
    .filter(({ memname }) => toText(memname).includes(search))
  return (mergeBy ? merged(found, mergeBy) : found)
    .map((row) => ({ ...row, total: countOf(row.total), totaled: countOf(row.totaled) }))
    .sort((a, b) => b.totaled - a.totaled || b.total - a.total)
    .slice(0, limit || undefined)
}
