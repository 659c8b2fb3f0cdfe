// From a statistic's reply to its ring and its ranking.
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
  /** So many of `total` were used. */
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

/** What a segment stands for. */
export type Label = { key: Loose; name: string }
type Category = Label & { value: number }

export interface Figures {
  /** The ring's segments. */
  dataArr: Category[]
  /** The ranking's rows, before they are narrowed and merged. */
  teachArr: StatRow[]
  /** Without it a tapped segment narrows nothing. */
  belongs?: (row: StatRow, category: Label) => boolean
  mergeBy?: keyof StatRow
}

export interface StatTab {
  name: string
  /** Its sub-tabs; `STAGE_KEY` is the choice of a school stage. */
  keys?: string[]
  /** "本次" is offered, the running round of enrolment. */
  hasRound?: boolean
  /** Its rows tell how many were used, and rank by that first. */
  countsUse?: boolean
  load(params: object, optIndex: number): Promise<Reply<unknown>>
  /** Of a reply's `data` that isn't empty. */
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

/** The limits that a ranking of so many rows can use. */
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

/** For comma lists: one id in common is enough. */
export const shares =
  (field: keyof StatRow) =>
  (row: StatRow, { key }: Label) =>
    split(toText(row[field])).some((id) => split(toText(key)).some((wanted) => sameId(id, wanted)))

/** A segment for each label that has something to count. */
export function tally(labels: Label[], rows: StatRow[], belongs: NonNullable<Figures['belongs']>): Figures {
  const teachArr = rowsIn(rows)
  const dataArr = labels
    .map((label) => ({ ...label, value: sumOf(teachArr.filter((row) => belongs(row, label))) }))
    .filter(({ value }) => value)
  return { dataArr, teachArr, belongs }
}

/** Ranks these labels in place of people. */
export const namedBy = (field: keyof StatRow, labels: Label[], rows: StatRow[]): StatRow[] =>
  rowsIn(rows).map((row) => ({
    ...row,
    memname: labels.find(({ key }) => sameId(key, row[field]))?.name ?? row.memname,
  }))

export const merged = (rows: StatRow[], field: keyof StatRow): StatRow[] =>
  Object.values(groupBy(rows, field)).map((group) => ({ ...group[0], total: sumOf(group) }))

/** `limit` 0 keeps all. */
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
