import { unitOf } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

/** A project or, with `pid`, one of its sub-projects or items. */
export interface Evaluation {
  id: number
  pid: number
  /** The bureau that evaluates the project. */
  school_id: number
  name: string
  /** The dictionary id of its kind. */
  type: number
  scores: number
  icon: string
  color: string
  isItem: boolean
}

export interface Writing {
  id: number
  school_id: number
  mem_id: number
  /** The id of the project, sub-project or item that it belongs to. */
  evaluate: number
  title: string
  content: string
  attach: string
  create_time: number
}

/** Evidence: either written by hand, or copied from a homework task or from a chapter with its resources. */
export interface Evidence extends Writing {
  year: string
  semester: number
  grade_id: number
  subject_id: number
  version_id: number
  title_id: number
  /** 0 for resources without a chapter */
  plan_id: number
  planres_ids: number[]
  homeworkid: number
}

/** The tables. Evidence and rules are sorted from newest to oldest. */
export interface EvaluationTables {
  projects: Evaluation[]
  evidence: Evidence[]
  rules: Writing[]
}

/** The item with this name in the evaluation of the member's school, if there is one. */
export function itemNamed(school: School, member: Member, wanted: string): Evaluation | undefined {
  const bureau = unitOf(school, member.school_id)?.bureau
  return school.evaluation.projects.find(
    ({ school_id, name, isItem }) => isItem && school_id === bureau && name === wanted,
  )
}
