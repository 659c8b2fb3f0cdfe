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

/** A request to join a class. Once approved it moves into the member's `classes`. */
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

/** The tables that all subjects share. Ids are the same at every start; dates count back from today. */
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
    /** Digests of the passwords that people chose, by member code; see `isPassword`. */
    passwords: new Map<string, string>(),
    /** by token; see `openSession` */
    sessions: new Map<string, Session>(),
    /** Keys of the external sign-ins, by platform. */
    weixin: new Map([['test-weixin', named('teacher').uniquecode]]),
    apple: new Map([['test-apple', named('teacher').uniquecode]]),
    /** Chat settings and screen layouts that people keep on the server, by member code. */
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
    /** Written by the classes' operations alone. */
    semesters: seedSemesters(now),
    /** A unit's settings and article types reach the app with the sign-in; a subject's seed adds its own. */
    unitSettings: seedUnitSettings(),
    datatypes: new Array<Datatype>(),
    /** The message centre's entries: see `notify` and `fileLetter`. */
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

/** The caretaker heads every day's duty, with three teachers. */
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

/** Even in memory a password is kept only in a form that can be compared. */
export function digest(password: string): string {
  return createHmac('sha256', pepper).update(password).digest('hex')
}

/** Whoever hasn't chosen a password has the demo's. */
export function isPassword(passwords: Map<string, string>, member: Member, password: string): boolean {
  return (passwords.get(member.uniquecode) ?? digest(PASSWORD)) === digest(password)
}
