/**
 * What the signed-in member is and may do. These only decide what a screen offers; the service checks for itself.
 *
 *   hasPosition(10)   hasPosition([5, 6, 7], colleague)   hasNode('electronic.task/add')   mayAdd('notice')
 */
import { split } from '@/lib/text'
import { toText } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { listIn } from './stored'

/** The position of head teachers, and the positions of everybody who teaches. */
export const CLASS_HEAD = 5
export const TEACHING_POSITIONS = [CLASS_HEAD, 6, 7]

/** Whether the member holds one of these positions. `role_id` is a comma list. */
export function hasPosition(
  positions: number | readonly number[],
  member: { role_id?: Loose } | undefined = state.vuex_user.userInfo,
): boolean {
  const held = split(member?.role_id).map(Number)
  return [positions].flat().some((position) => held.includes(position))
}

const SCHOOL_POSITIONS = [1, 2, 3, 10, 12, 15, 16]
const GRADE_HEAD = 4

/** Whether the member may publish to the whole school, or to a whole grade. */
export const mayAddressSchool = (): boolean => hasPosition(SCHOOL_POSITIONS)
export const mayAddressGrade = (): boolean => mayAddressSchool() || hasPosition(GRADE_HEAD)

const nodes = () => listIn(state.vuex_user.nodes).map(toText)

/** Whether the member has exactly this permission. */
export const hasNode = (node: string): boolean => nodes().includes(node)

/** Whether any permission contains the word followed by "/add", whatever its case. */
export const mayAdd = (word: string): boolean =>
  nodes().some((node) => node.toLowerCase().includes(`${word}/add`))
