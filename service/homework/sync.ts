// Tasks can be submitted as evidence for the bureau's evaluation of teaching.
import type { Member, School } from '../core/index.ts'
import { itemNamed } from '../evaluation/tables.ts'
import type { Task } from './records.ts'

/** The id of the project for this member's tasks; '' if the school's bureau has none. */
export function syncTarget(school: School, member: Member): number | '' {
  return itemNamed(school, member, '作业')?.id ?? ''
}

export function syncedResource(school: School, task: Task): number {
  return school.evaluation.evidence.find(({ homeworkid }) => homeworkid === task.id)?.id ?? 0
}
