/** Criteria and evidence of an evaluation. */
import type { AttachItem } from '@/kit/attach/item'
import { empty, toText } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { getAttachData, getAttachList, joinMedia } from '../attachments'

/** The criteria that a bureau publishes for a project or one of its items. */
export type EvaluateRule = {
  id?: Loose
  /** The id of the project, sub-project or item that it belongs to. */
  evaluate?: Loose
  title?: string
  content?: string
  attach?: string
  create_time?: Loose
  schoolname?: string
}

/** A piece of evidence that a school or bureau has filed. */
export type EvaluateResource = EvaluateRule & {
  pid?: Loose
  year?: string
  semester?: Loose
  grade_id?: Loose
  gradename?: string
  subject_id?: Loose
  version_id?: Loose
  /** The chapter of the textbook, and the module that contains it. */
  title_id?: Loose
  modulename?: string
  /** The task or lesson plan that it was copied from. */
  homeworkid?: Loose
  plan_id?: Loose
  planres_ids?: string
}

export const semesterList = [
  { value: 0, text: '上学期' },
  { value: 1, text: '下学期' },
]

/** The school year and semester that a new record starts with. */
export function currentTerm(): { year: string; semester: Loose } {
  const { year, semester } = state.vuex_user.userInfo ?? {}
  return { year: toText(year), semester: Number(semester) || 0 }
}

export const htmlOf = ({ content, attach }: EvaluateRule): string =>
  joinMedia({ text: content ?? '', list: getAttachList(attach) })

/** The service only updates the fields that it is sent, so removing the last file takes an empty text. */
export const attachField = (list: AttachItem[], stored?: string) =>
  list.length || !empty(stored) ? { attach: getAttachData(list) } : {}
