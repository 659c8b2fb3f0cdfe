// Names and numbers from the contact book, for the payment pages.
import { groupOfClass } from '@/common/contacts'
import { sameId } from '@/common/list'
import { split } from '@/lib/text'
import { state, type ContactMember, type Loose } from '@/store'
import type { Bill, Collection } from './record'

const STUDENT = 9

export const allClasses = () => state.vuex_contact.classes ?? []

export const headedClasses = () =>
  allClasses().filter(({ header }) => sameId(header, state.vuex_user.userInfo?.mem_id))

export const classNames = (ids?: Loose): string[] =>
  allClasses()
    .filter(({ id }) => split(ids).includes(String(id)))
    .map(({ username = '' }) => username)

/** The student's name. If they have left the class, only the bill contains it. */
export const studentName = ({ memcode, stuname }: Pick<Bill, 'memcode' | 'stuname'>): string =>
  state.vuex_contact.stumem?.find(({ fromid }) => fromid === memcode)?.username || (stuname ?? '')

/** The teacher's name. If the family has left the school, only the collection contains it. */
export const payeeName = ({ memcode, memname }: Pick<Collection, 'memcode' | 'memname'>): string =>
  state.vuex_contact.mems?.find(({ uniquecode }) => uniquecode === memcode)?.username || (memname ?? '')

export const studentsOf = (classid?: Loose): ContactMember[] =>
  (groupOfClass(classid)?.teleList ?? []).filter(({ role }) => Number(role) === STUDENT)
