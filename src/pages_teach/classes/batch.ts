import type { Choice } from '@/common/choices'
import { sameId } from '@/common/list'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { isCode, MEMBERSHIP, ROLE, withBrackets, type ClassMember } from './class-record'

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

/**
 * The rows that `row` replaces: those of the same subject with its `id` or its teacher, otherwise the first one of the
 * subject.
 */
export function replacedBy(rows: BatchRow[], { id, subjectid, teachid }: BatchRow): BatchRow[] {
  const ofSubject = rows.filter((other) => sameId(other.subjectid, subjectid))
  const own = ofSubject.filter((other) => (id && other.id === id) || sameId(other.teachid, teachid))
  return own.length ? own : ofSubject.slice(0, 1)
}

/** Puts `row` in the place of those that it replaces, or in front. If one that stays has its `id`, it counts as new. */
export function withRow(rows: BatchRow[], row: BatchRow): BatchRow[] {
  const [old, ...others] = replacedBy(rows, row)
  const rest = rows.filter((other) => !others.includes(other))
  const isTaken = rest.some((other) => other !== old && other.id === row.id)
  const written = { ...row, id: isTaken ? 0 : row.id }
  if (!old) return [written, ...rest]
  const status = written.id ? old.status : undefined
  return rest.map((other) => (other === old ? { ...written, status } : other))
}

const hasHead = (rows: BatchRow[]) =>
  rows.some(({ role, status }) => isCode(role, ROLE.head) && !isCode(status, MEMBERSHIP.refused))

/** A warning if a change takes away the class's only head teacher; otherwise ''. */
export const headText = (before: BatchRow[], after: BatchRow[]): string =>
  hasHead(before) && !hasHead(after) ? '班级将没有班主任' : ''

export function differences(saved: BatchRow[], rows: BatchRow[]): Difference[] {
  const changed = saved.flatMap((old): Difference[] => {
    const kept = rows.find(({ id }) => id === old.id)
    if (!kept) return [{ ...old, delete: 1 }]
    return differs(old, kept) ? [{ ...old, ...kept, update: 1 }] : []
  })
  return [...changed, ...rows.filter(({ id }) => !id)]
}

/** Merges two changes of the same place. If either was about another teacher, they can't be mixed. */
function rowTogether(now: BatchRow, old: BatchRow | undefined, own: BatchRow, isOwnFirst: boolean): BatchRow {
  if (!differs(now, own) || (old && !differs(old, own))) return now
  const isSamePerson = old && [now, own].every(({ teachid }) => sameId(teachid, old.teachid))
  if (!isSamePerson && !isOwnFirst && (!old || differs(old, now))) return now
  const fields = (isSamePerson ? changedParts(old, own) : PARTS).flat()
  return { ...now, ...Object.fromEntries(fields.map((field) => [field, own[field]])) }
}

/**
 * Merges two people's changes of the teachers. `isOwnFirst` tells which of them to keep where both have changed the same
 * place, or found a teacher for the same subject.
 */
export function teachersTogether(
  newest: BatchRow[],
  opened: BatchRow[],
  edited: BatchRow[],
  isOwnFirst: boolean,
): BatchRow[] {
  const rowIn = (rows: BatchRow[], { id }: BatchRow) => rows.find((row) => id && row.id === id)
  const added = new Set(edited.filter(({ id }) => !id))
  const rows = newest.flatMap((now) => {
    const old = rowIn(opened, now)
    const isChanged = !old || differs(old, now)
    // Applicants have no place yet.
    const isTaken = isChanged && isCode(now.status, MEMBERSHIP.joined)
    const rival = [...added].find(({ subjectid }) => isTaken && sameId(subjectid, now.subjectid))
    const own = rowIn(edited, now) ?? rival
    if (!own) return old && (isOwnFirst || !isChanged) ? [] : now
    added.delete(own)
    return rowTogether(now, old, own, isOwnFirst)
  })
  const removed = edited.filter((row) => row.id && !rowIn(newest, row))
  const restored = removed.filter((row) => {
    const old = rowIn(opened, row)
    return isOwnFirst && old && differs(old, row)
  })
  return [...added, ...restored.map((row) => ({ ...row, id: 0, status: undefined })), ...rows]
}

/** The teachers that another version of the list doesn't have. */
export const teachersText = (rows: BatchRow[], others: BatchRow[]): string =>
  rows
    .filter((row) => others.every((other) => differs(row, other)))
    .map(({ name, note, role }) => (isCode(role, ROLE.head) ? '班主任' : '') + withBrackets(name, note))
    .join('、')

export function stateTag(row: BatchRow, saved: BatchRow[]): { text: string; color: string } {
  const [isJoined, isRefused] = [MEMBERSHIP.joined, MEMBERSHIP.refused].map((code) =>
    isCode(row.status, code),
  )
  const color = isJoined ? '#43CF7C' : isRefused ? '#ed5565' : 'gray'
  if (!row.id) return { text: '待加入', color }
  if (saved.some((old) => old.id === row.id && differs(old, row))) return { text: '待修改', color }
  return { text: isJoined ? '通过' : isRefused ? '拒绝' : '待审核', color }
}
