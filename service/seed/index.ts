import { createHmac, randomBytes } from 'node:crypto'
import { termAt } from '../core/clock.ts'
import type { Clock } from '../core/clock.ts'
import type { SystemMessage } from '../core/notices.ts'
import type { Session } from '../core/sessions.ts'
import { seedFiles } from './files.ts'
import { seedGroups } from './groups.ts'
import { PASSWORD, seedMembers } from './people.ts'
import { FIRST_ID } from './register.ts'
import type { Member } from './register.ts'
import { seedSemesters } from './semesters.ts'
import {
  SCHOOL_ID,
  seedBureaus,
  seedClasses,
  seedDepartments,
  seedSchools,
  seedUnitSettings,
} from './units.ts'
import type { Datatype } from './units.ts'

export { SAMPLES } from './files.ts'
export type { ChatGroup } from './groups.ts'
export { ACCOUNTS, CLUB_ID, PASSWORD } from './people.ts'
export { Register } from './register.ts'
export type { Member } from './register.ts'
export { scene } from './scenes.ts'
export type { Semester } from './semesters.ts'
export {
  BUREAU_ID,
  classCode,
  entryId,
  DICTIONARY,
  DISTRICT_ID,
  GRADES,
  LEVEL,
  SCHOOL_ID,
  SUBJECTS,
  UPLOAD_LIMITS,
  VERSIONS,
} from './units.ts'
export type { Bureau, Department, SchoolClass, Unit } from './units.ts'

/** An application to join a class. When it is approved, it moves to the member's `classes`. */
export interface Registration {
  id: number
  uniquecode: string
  name: string
  class_id: number
  /** -1 waiting, 0 refused */
  status: number
  role: 5 | 7 | 9
  note: string
}

/** Creates the tables shared by all subjects. Ids are the same at every start; dates are relative to today. */
export function seedCommon(clock: Clock) {
  const now = clock.now()
  const units = {
    bureaus: seedBureaus(),
    schools: seedSchools(),
    departments: seedDepartments(),
    classes: seedClasses(termAt(now).year),
    lastMember: FIRST_ID - 1,
  }
  const members = seedMembers(units, now)
  const demoSchool = units.schools.find(({ id }) => id === SCHOOL_ID)!
  const named = (nick: string) => members.find((member) => member.nick === nick)!
  const pending = named('student')

  return {
    clock,
    files: seedFiles(clock),
    /** see `nextId` */
    lastId: 10_000,
    ...units,
    members,
    /** Hashes of the passwords that people have chosen, by member code; see `isPassword`. */
    passwords: new Map<string, string>(),
    /** by token; see `openSession` */
    sessions: new Map<string, Session>(),
    /** The keys of external sign-ins, by platform. */
    weixin: new Map([['test-weixin', named('teacher').uniquecode]]),
    apple: new Map([['test-apple', named('teacher').uniquecode]]),
    /** Settings of the chat and of other screens, by member code. */
    settings: new Map<string, Record<string, unknown>>(),
    duty: seedDuty(members, SCHOOL_ID),
    registrations: new Array<Registration>({
      id: 1,
      uniquecode: pending.uniquecode,
      name: pending.name,
      class_id: units.classes[4]!.id,
      status: -1,
      role: 9,
      note: '',
    }),
    groups: seedGroups(demoSchool.uniquecode, SCHOOL_ID, named('admin')),
    /** Only changed by the operations of `classes`. */
    semesters: seedSemesters(now),
    /** Settings and article types of each unit, which the app gets after signing in. Subjects can add their own. */
    unitSettings: seedUnitSettings(),
    datatypes: new Array<Datatype>(),
    /** All system messages, see `notify` and `fileLetter`. */
    notices: new Array<SystemMessage>(),
  }
}

export type CommonTables = ReturnType<typeof seedCommon>

export const WEEKDAYS = [
  'sunday',
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
] as const
const ON_DUTY = 3

/** The members on duty for each day: the caretaker and three teachers. */
function seedDuty(members: Member[], unit_id: number) {
  const staff = members.filter(
    (member) => member.role_id.split(',').includes('7') && member.school_id === unit_id,
  )
  const caretaker = members.find(({ nick }) => nick === 'caretaker')!
  const teachers = (at: number) =>
    Array.from({ length: ON_DUTY }, (_, place) => staff[(at * ON_DUTY + place) % staff.length]!.uniquecode)
  const day = (at: number) => [caretaker.uniquecode, ...teachers(at)].join(',')
  const week = Object.fromEntries(WEEKDAYS.map((name, at) => [name, day(at)]))
  return [{ unit_id, ...(week as Record<(typeof WEEKDAYS)[number], string>) }]
}

const pepper = randomBytes(32)

/** Hashes a password, as it should never be stored in plain text, not even in memory. */
export function digest(password: string): string {
  return createHmac('sha256', pepper).update(password).digest('hex')
}

/** Checks a password. Members who haven't chosen one have the demo's. */
export function isPassword(passwords: Map<string, string>, member: Member, password: string): boolean {
  return (passwords.get(member.uniquecode) ?? digest(PASSWORD)) === digest(password)
}
