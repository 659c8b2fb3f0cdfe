/** How readers, including gate keepers, are identified and answer. */
import { sameId } from '@/common/list'
import { hasPosition } from '@/common/rights'
import { empty, type Row } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { STATUS, type Entry, type LeaveRow } from './record'
import { GATE } from './texts'

const LEADER = 8
const GATE_KEEPER = 20

/** Whether the member only works at the gate. With further positions, they are treated like other readers. */
export const isGateKeeper = (): boolean => Number(state.vuex_user.userInfo?.role_id) === GATE_KEEPER

export function readerId(): Loose | undefined {
  const { uniquecode, mem_id } = state.vuex_user.userInfo ?? {}
  return hasPosition(LEADER) ? uniquecode : mem_id
}

/** Whether the gate must wait: there are guardians among the readers, and none of them has confirmed. */
export function waitsForGuardian({ ccer }: LeaveRow): boolean {
  const guardians = ccer.filter(({ id }) => id.startsWith('par'))
  return guardians.length > 0 && !guardians.some(({ result }) => result === 1)
}

/** Whether this gate keeper has answered already, and nothing has happened since: only the reply got lost. */
export const isAnswered = ({ status, ccer }: LeaveRow, result: 1 | -1): boolean =>
  status === STATUS.approved && ccer.some((entry) => sameId(entry.id, readerId()) && entry.result === result)

/** The request's fields for an answer. Gate keepers always answer for the leave itself, not for its extension. */
export function answerOf({ id, end_time2 }: LeaveRow, result: 1 | -1): Row {
  return { id, [empty(end_time2) || isGateKeeper() ? 'ccer' : 'ccer2']: { id: readerId(), result } }
}

export const ccerArr = (row: LeaveRow, xujia: boolean): Entry[] =>
  xujia ? row.ccer2.filter(({ name }) => name !== GATE) : row.ccer
