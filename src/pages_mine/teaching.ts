import { gradeChoices, subjectChoices, subjectsOfStages, type StageChoice } from '@/common/choices'
import { split } from '@/lib/text'

/** The subjects of the chosen grades' school stages; none without a grade. */
export function subjectsOfGrades(gradeIds: string): StageChoice[] {
  const chosen = split(gradeIds)
  const grades = gradeChoices().filter(({ value }) => chosen.includes(String(value)))
  return grades.length ? subjectsOfStages(grades.map(({ stage }) => stage).join()) : []
}

/** The chosen subjects that these grades offer. All stay while the dictionaries haven't arrived. */
export function keptSubjects(gradeIds: string, subjectIds: string): string {
  if (!gradeChoices().length || !subjectChoices().length) return subjectIds
  const offered = subjectsOfGrades(gradeIds).map(({ value }) => String(value))
  return split(subjectIds)
    .filter((id) => offered.includes(id))
    .join()
}
