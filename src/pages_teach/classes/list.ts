/*
 * Turns class records into rows for the class list and works out what the viewer can do with a
 * class. `toRows` comes first, as its whole numbers let the grades be compared and grouped. The
 * other functions then take a row and decide on its actions or on the text that replaces its
 * counts.
 */
import { sameId } from '@/common/list'
import { sort } from '@/lib/arr'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import type { ContactMember, Open, UserInfo } from '@/store'
import { CLASS_STATUS, isCode, getHeader, isMaster, MEMBERSHIP, viewerFlags } from './class-record'
import type { ClassRecord } from './class-record'

/**
 * Up to this many classes are shown without grade headings; the eleventh brings in the groups.
 */
const MOST_FLAT = 10

export type ClassRow = ReturnType<typeof toRow>
export type ClassAction = '修改班级' | '解散班级' | '加入班级' | '学生流失' | '再加入' | '退出班级'

function toRow(record: ClassRecord, viewer: UserInfo) {
  // Reads the leading whole number, so "7班" gives 7; text without one gives 0 instead of NaN.
  const whole = (value: unknown) => parseInt(toText(value)) || 0
  return {
    ...record,
    ...viewerFlags(record, viewer),
    teachnum: whole(record.teachnum),
    stunum: whole(record.stunum),
    waitnum: whole(record.waitnum),
    grade_id: whole(record.grade_id),
    class_name: whole(record.class_name),
  }
}

/**
 * Puts the viewer's own classes first, then orders by grade and class number.
 */
export function toRows(records: ClassRecord[], viewer: UserInfo = {}): ClassRow[] {
  const rows = records.map((record) => toRow(record, viewer))
  return sort(rows, 'mastered,grade_id,class_name', 'desc,asc,asc')
}

/** Groups the classes by grade. If there are only a few, they aren't grouped. */
export function gradeGroups(rows: ClassRow[], grades: Open[] = []) {
  if (rows.length <= MOST_FLAT) return []
  // The comparison is needed because a plain `sort` compares as text and would put grade 10 before
  // grade 9.
  const ids = [...new Set(rows.map(({ grade_id }) => grade_id))].sort((a, b) => a - b)
  return ids.map((id) => {
    const grade = grades.find(({ value }) => sameId(value, id))
    const title = toText(grade?.stagename) + toText(grade?.text)
    return { id, title, rows: rows.filter(({ grade_id }) => grade_id === id) }
  })
}

/**
 * Splits the children into those in the class and those whose application is waiting, by their
 * codes.
 */
export function getStues({ stues, waites }: ClassRecord, children: ContactMember[]) {
  const among = (codes: unknown) =>
    children.filter(({ uniquecode = '' }) => split(codes).includes(uniquecode))
  return { approved: among(stues), waiting: among(waites) }
}

/** Prepares a class for the list. `children` are only passed for parents. */
export function getItem(row: ClassRecord, viewer?: UserInfo, children?: ContactMember[]): ClassAction[] {
  // A parent gets actions just while one of their children is waiting for approval.
  if (children && !getStues(row, children).waiting.length) return []
  if (!getHeader(row, viewer)) {
    // The head of the school can see classes without belonging to them.
    if (empty(row.classmemid)) return []
    // A membership without a status can be applied for again; any other can just be left.
    return empty(row.classmemstatus) ? ['再加入', '退出班级'] : ['退出班级']
  }
  const actions: ClassAction[] = ['修改班级']
  if (isMaster(row, viewer)) actions.push('解散班级')
  if (empty(row.classmemid)) actions.push('加入班级')
  if (!empty(row.school_id)) actions.push('学生流失')
  return actions
}

/** Why the counts aren't shown; '' if they are. */
export function obstacleOf({ status, classmemstatus }: ClassRecord): string {
  // The viewer's own application comes before the state of the class, so a waiting member sees
  // that text even if the class isn't approved either.
  if (isCode(classmemstatus, MEMBERSHIP.waiting)) return '加入审核中...'
  if (isCode(classmemstatus, MEMBERSHIP.refused)) return '加入已被拒绝'
  return isCode(status, CLASS_STATUS.inUse) ? '' : '创建的班级正在审核中...'
}
