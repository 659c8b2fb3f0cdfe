// The filter of course lists: school year, grade, subject, textbook edition and volume.
import { currentClass } from '@/app/membership'
import { sameId } from '@/common/list'
import { VOLUMES } from '@/common/resource'
import { split } from '@/lib/text'
import { empty, toText } from '@/lib/utils'
import { state, type Open } from '@/store'

/** The filter. Each field is a dictionary value as text; '' means that nothing is chosen. */
export type Filter = {
  year: string
  grade_id: string
  subject_id: string
  version_id: string
  semester: string
}

/** Which editions are offered: a school's own list only has the one that it uses for a subject. */
export type Editions = 'own' | 'all'

/** Subjects that aren't taught in certain grades of a stage. */
const BARRED: Record<string, number[] | undefined> = { 8: [12, 13], 9: [13], 10: [9, 10] }

const entryOf = (list: Open[], value: unknown) => list.find((entry) => sameId(entry.value, value))
const valueOf = (entry?: Open) => toText(entry?.value)

export const gradeList = (): Open[] => state.vuex_user.grade ?? []

export function subjectList(grade_id: string): Open[] {
  const grade = entryOf(gradeList(), grade_id)
  return (state.vuex_user.subject ?? []).filter(
    ({ stage, value }) => sameId(stage, grade?.stage) && !BARRED[grade_id]?.includes(Number(value)),
  )
}

/** The subjects of a grade. Guests may have a subject but no grade. */
const knownSubjects = (grade_id: string) =>
  grade_id ? subjectList(grade_id) : (state.vuex_user.subject ?? [])

export function versionList({ grade_id, subject_id }: Filter, editions: Editions): Open[] {
  const subject = entryOf(subjectList(grade_id), subject_id)
  if (!subject) return []
  return (state.vuex_user.version ?? []).filter(
    ({ grade_ids, subject_ids, version_id }) =>
      split(grade_ids).includes(grade_id) &&
      split(subject_ids).includes(subject_id) &&
      (editions === 'all' || sameId(version_id, subject.version_id)),
  )
}

export const gradeNamed = (name?: string): string => valueOf(gradeList().find(({ text }) => text === name))

/** The initial filter: the class's or given grade, with its first subject. For guests, the values in the link. */
export function startFilter(
  guestLink?: { grade_id?: string; subject_id?: string },
  otherGrade?: string,
): Filter {
  const ownClass = currentClass()
  const ownGrade = empty(ownClass) ? otherGrade : ownClass.grade_id
  const grade_id = valueOf(entryOf(gradeList(), guestLink ? guestLink.grade_id : ownGrade))
  const subject = guestLink
    ? entryOf(knownSubjects(grade_id), guestLink.subject_id)
    : subjectList(grade_id)[0]
  return { year: '', grade_id, subject_id: valueOf(subject), version_id: '', semester: '' }
}

/** Keeps the edition if it is still offered. If there is only one, it is selected. */
export function withVersion(filter: Filter, editions: Editions): Filter {
  const versions = versionList(filter, editions)
  const kept = versions.find(({ version_id }) => sameId(version_id, filter.version_id))
  return { ...filter, version_id: toText((versions.length === 1 ? versions[0] : kept)?.version_id) }
}

/** Changes the grade, and keeps the subject if the new grade has it. */
export function withGrade(filter: Filter, grade_id: string, editions: Editions): Filter {
  const subjects = subjectList(grade_id)
  const subject_id = valueOf(entryOf(subjects, filter.subject_id) ?? subjects[0])
  return withVersion({ ...filter, grade_id, subject_id }, editions)
}

export const shortName = (subject: unknown): string => (subject === '道德与法治' ? '法治' : toText(subject))

export const semesterText = (semester: unknown): string => toText(entryOf(VOLUMES, semester)?.text)

export function filtertext(filter: Filter): string {
  const version = versionList(filter, 'all').find(({ version_id }) => sameId(version_id, filter.version_id))
  return [
    filter.year || '年份',
    entryOf(gradeList(), filter.grade_id)?.text || '年级',
    shortName(entryOf(knownSubjects(filter.grade_id), filter.subject_id)?.text) || '学科',
    version?.version_name || '版本',
    semesterText(filter.semester) || '学期',
  ].join('·')
}

/** The chosen values, as they are sent in a request. */
export const chosenFields = (filter: Record<string, string>): Record<string, string> =>
  Object.fromEntries(Object.entries(filter).filter(([, value]) => value !== ''))
