// A task can be handed to the bureau's evaluation of teaching.
import { unitOf } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import type { Task } from './records.ts'

/** The id of the project that takes this member's tasks, if the school's bureau has one. */
export function syncTarget(school: School, member: Member): number | '' {
  const bureau = unitOf(school, member.school_id)?.bureau
  return (
    school.evaluation.projects.find(({ school_id, name }) => school_id === bureau && name === '作业管理')
      ?.id ?? ''
  )
}

export function syncedResource(school: School, task: Task): number {
  return school.evaluation.evidence.find(({ homeworkid }) => homeworkid === task.id)?.id ?? 0
}
