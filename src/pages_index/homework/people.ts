import { currentClass, knownClasses } from '@/app/membership'
import { groupOfClass } from '@/common/contacts'
import { sameId } from '@/common/list'
import { sort } from '@/lib/arr'
import { toText } from '@/lib/utils'
import { state, type ContactMember, type Loose } from '@/store'
import type { Learner, Submission, Task, TaskClass } from './record'

export const isTeacher = (): boolean => state.vuex_user.role === 'teach'

/** The student whose homework is shown: a parent's selected child, or the student who is signed in. */
export function learner(): Learner {
  const { role, userInfo = {} } = state.vuex_user
  const { fromid, username } = state.vuex_child
  const [code, name] = role === 'stu' ? [userInfo.uniquecode, userInfo.name] : [fromid, username]
  return { stuid: toText(code), stuname: toText(name), schoolClass: currentClass() }
}

export const teacherClasses = (): TaskClass[] => sort([...knownClasses()], 'grade_id,class_name')

const nameIn = (people: ContactMember[] = [], code?: string) =>
  people.find(({ fromid }) => fromid === code)?.username ?? ''

/**
 * The student's name. Students who have left the class aren't in the contact book, but the record contains their name.
 */
export const studentName = ({ stuid, stuname }: Pick<Submission, 'stuid' | 'stuname'>): string =>
  nameIn(state.vuex_contact.stumem, stuid) || (stuname ?? '')

export const senderName = ({ sender, sendername = '' }: Task): string =>
  nameIn(state.vuex_contact.mems, sender) || sendername

/** The name of the teacher who has graded the work; if that isn't known, the one who has created the task. */
export const checkerName = (
  { checker, checkname }: Pick<Submission, 'checker' | 'checkname'>,
  task?: Task,
): string => nameIn(state.vuex_contact.mems, checker) || checkname || (task ? senderName(task) : '')

export const staffName = (id: Loose): string =>
  state.vuex_contact.mems?.find(({ memid }) => sameId(memid, id))?.username ?? ''

export const studentAll = (classid: Loose): ContactMember[] =>
  (groupOfClass(classid)?.teleList ?? []).filter(({ uniquecode }) => uniquecode?.startsWith('stu'))
