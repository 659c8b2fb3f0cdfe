import { gradeChoices, subjectChoices, subjectsOfStages, type StageChoice } from '@/common/choices'
import { split } from '@/lib/text'

/** The subjects taught in the school stages of these grades; none if there are no grades. */
export function subjectsOfGrades(gradeIds: string): StageChoice[] {
  const chosen = split(gradeIds)
  const grades = gradeChoices().filter(({ value }) => chosen.includes(String(value)))
  return grades.length ? subjectsOfStages(grades.map(({ stage }) => stage).join()) : []
}

/** The selected subjects that are taught in these grades. As long as the dictionaries aren't loaded, all are kept. */
export function keptSubjects(gradeIds: string, subjectIds: string): string {
  if (!gradeChoices().length || !subjectChoices().length) return subjectIds
  const offered = subjectsOfGrades(gradeIds).map(({ value }) => String(value))
  return split(subjectIds)
    .filter((id) => offered.includes(id))
    .join()
}
