/** The filter of the evaluation lists: year, semester, grade and subject. */
import { gradeChoices, schoolYears, subjectChoices, type Choice } from '../choices'
import { sameId } from '../list'
import { semesterList, type EvaluateResource } from './records'
import { isBureauPort, workbenchup2 } from './side'

/** A list's filter as it is sent: choices that weren't made are missing. */
export type Filter = { year: string; semester?: number; grade_id?: number; subject_id?: number }

/** A choice besides the year. `all` is shown while nothing is chosen. */
export type FilterGroup = {
  field: Exclude<keyof Filter, 'year'>
  label: string
  all: string
  choices: Choice[]
}

const SEMESTER: FilterGroup = { field: 'semester', label: '学期', all: '全学期', choices: semesterList }

export const startingFilter = (): Filter => ({ year: schoolYears()[0].text })

export const supervisionGroups = (): FilterGroup[] => (workbenchup2() ? [] : [SEMESTER])

export function teachingGroups(): FilterGroup[] {
  if (!isBureauPort() || workbenchup2()) return supervisionGroups()
  return [
    { field: 'grade_id', label: '年级', all: '全年级', choices: gradeChoices() },
    { field: 'subject_id', label: '学科', all: '全学科', choices: subjectChoices() },
  ]
}

/** Adapts the filter so that a record that was just saved appears in the list. */
export function filterFor(filter: Filter, record: EvaluateResource): Filter {
  const shown = { ...filter, year: record.year || filter.year }
  for (const field of ['semester', 'grade_id', 'subject_id'] as const)
    if (!sameId(shown[field], record[field])) delete shown[field]
  return shown
}

/** The filter as a text, such as "2025-2026学年·下学期". */
export function summaryOf(filter: Filter, groups: FilterGroup[]): string {
  const names = groups.map(
    ({ field, all, choices }) => choices.find(({ value }) => value === filter[field])?.text ?? all,
  )
  return [`${filter.year}学年`, ...names].join('·')
}
