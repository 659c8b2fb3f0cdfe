import { DAY, isStaff, SCHOOL_ID } from '../core/index.ts'
import type { School } from '../core/index.ts'
import type { SmsCode } from './codes.ts'

export const APPLICATION = { approved: 1, refused: 0, pending: -1 }

/** A teacher's request for an account. */
export interface Application {
  mobile: string
  status: number
  delete_time: number | null
}

export interface AccountTables {
  /** The last code sent to each number, until it is used. */
  codes: Map<string, SmsCode>
  applications: Application[]
}

export function seedAccounts(school: School): AccountTables {
  // Don't use one of the named accounts: the home page would ask them to bind the official account at each sign-in.
  const recruit = school.members.findLast(
    (member) => isStaff(member) && member.school_id === SCHOOL_ID && member.nick === member.uniquecode,
  )!
  recruit.pushercode = `UID_${recruit.mem_id}`
  const { approved, refused, pending } = APPLICATION
  return {
    codes: new Map(),
    applications: [
      { mobile: recruit.mobile, status: approved, delete_time: null },
      { mobile: '13900002001', status: pending, delete_time: null },
      { mobile: '13900002002', status: refused, delete_time: null },
      { mobile: '13900002003', status: refused, delete_time: school.clock.now() - 30 * DAY },
    ],
  }
}
