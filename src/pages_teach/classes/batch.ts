import type { Choice } from '@/common/choices'
import { sameId } from '@/common/list'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { isCode, MEMBERSHIP, ROLE, type ClassMember } from './class-record'

/** A teacher's membership. Rows that were added on the page have the `id` 0. */
export type BatchRow = {
  id: Loose
  teachid: Loose
  subjectid: Loose
  role: Loose
  name?: string
  note?: string
  uniquecode?: string
  status?: Loose
}

export type Difference = BatchRow & { update?: 1; delete?: 1 }

export const RULES = {
  subjectid: [{ required: true, errorMessage: '学科不能为空' }],
  teachid: [{ required: true, errorMessage: '教师不能为空' }],
}

export const emptyForm = (): BatchRow => ({ id: 0, role: ROLE.teacher, subjectid: '', teachid: '' })

export function toBatchRow(member: ClassMember, subjects: Choice[]): BatchRow {
  const { id, mem_id: teachid = 0, uniquecode, status, role = ROLE.teacher, note, name } = member
  const subjectid = subjects.find(({ text }) => text === note)?.value ?? 0
  return { id, teachid, uniquecode, status, role, note, name, subjectid }
}

/** What can be changed in a row: the teacher, the subject, the role. The first field of each tells whether it was. */
const PARTS = [['teachid', 'uniquecode', 'name'], ['note', 'subjectid'], ['role']] as const

const changedParts = (a: BatchRow, b: BatchRow) =>
  PARTS.filter(([field]) => toText(a[field]) !== toText(b[field]))

const differs = (a: BatchRow, b: BatchRow) => changedParts(a, b).length > 0

/** The position of the row that `row` replaces: the same row, or one with the same subject. -1 if there is none. */
export function placeFor(rows: BatchRow[], { id, subjectid }: BatchRow): number {
  const ofSubject = rows.filter((other) => sameId(other.subjectid, subjectid))
  return rows.indexOf(ofSubject.find((other) => id && other.id === id) ?? ofSubject[0])
}

/** Puts `row` at this position, or in front. If another row has the same `id`, the row counts as new. */
export function withRow(rows: BatchRow[], row: BatchRow, place: number): BatchRow[] {
  const isTaken = rows.some(({ id }, at) => at !== place && id === row.id)
  const written = { ...row, id: isTaken ? 0 : row.id }
  if (place < 0) return [written, ...rows]
  return rows.map((old, at) =>
    at === place ? { ...written, status: written.id ? old.status : undefined } : old,
  )
}

export function differences(saved: BatchRow[], rows: BatchRow[]): Difference[] {
  const changed = saved.flatMap((old): Difference[] => {
    const kept = rows.find(({ id }) => id === old.id)
    if (!kept) return [{ ...old, delete: 1 }]
    return differs(old, kept) ? [{ ...old, ...kept, update: 1 }] : []
  })
  return [...changed, ...rows.filter(({ id }) => !id)]
}

/** An update replaces the whole row, so take over the parts that only somebody else has changed since. */
export function overNewest(changes: Difference[], saved: BatchRow[], newest: BatchRow[]): Difference[] {
  return changes.map((change) => {
    const [old, now] = [saved, newest].map((rows) => rows.find(({ id }) => id === change.id))
    if (!change.update || !old || !now) return change
    const own = changedParts(old, change).flat()
    return { ...change, ...now, ...Object.fromEntries(own.map((field) => [field, change[field]])) }
  })
}

export function stateTag(row: BatchRow, saved: BatchRow[]): { text: string; color: string } {
  const [isJoined, isRefused] = [MEMBERSHIP.joined, MEMBERSHIP.refused].map((code) =>
    isCode(row.status, code),
  )
  const color = isJoined ? '#43CF7C' : isRefused ? '#ed5565' : 'gray'
  if (!row.id) return { text: '待加入', color }
  if (saved.some((old) => old.id === row.id && differs(old, row))) return { text: '待修改', color }
  return { text: isJoined ? '通过' : isRefused ? '拒绝' : '待审核', color }
}
