import { hasPosition, isStaff, memberOf } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

const HEAD_OF_SCHOOL = 1
const ANSWERER = 2

export interface Suggestion {
  id: number
  school_id: number
  /** the writer's code */
  memcode: string
  title: string
  /** 1 suggestion, 2 praise, 3 question, 4 complaint */
  type: number
  /** 0 anonymous, 1 public */
  anonymous: number
  /** HTML, including pictures */
  content: string
  create_time: number
  /** the reply, its author and its time */
  receipt: string
  receipter: string
  receipt_time: number
  /** the rating in stars; 0 until it is rated */
  satisfaction: number
  /** for a parent's suggestion: identifies the class and the day */
  about?: string
}

export const UNANSWERED = { receipt: '', receipter: '', receipt_time: 0, satisfaction: 0 }

export const mayAnswer = (member: Member) => isStaff(member) && hasPosition(member, ANSWERER, HEAD_OF_SCHOOL)

export function letterView(school: School, { memcode, ...letter }: Suggestion) {
  return letter.anonymous ? { ...letter, memcode, name: memberOf(school, memcode)?.name } : letter
}
