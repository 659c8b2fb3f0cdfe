import type { School } from '../school.ts'
import { guardians, nameAt } from './people.ts'
import { Register } from './register.ts'
import type { Member } from './register.ts'
import { GRADES, schoolClass } from './units.ts'
import type { SchoolClass } from './units.ts'

/** The size of a school after `grow`. */
export interface Size {
  classes: number
  /** the students in each new class */
  pupils: number
  staff: number
  /** the conversations between the head of the school and the staff */
  conversations: number
  messages: number
  /** the leaves that the head of the school has to approve */
  leaves: number
}

/** A very large school, with 12,000 people in the contact book. */
export const LARGE: Size = {
  classes: 84,
  pupils: 48,
  staff: 320,
  conversations: 300,
  messages: 20_000,
  leaves: 400,
}

const FIRST_CLASS = 1001
const FIRST_CLASS_NUMBER = 11
const SUBJECTS_IN_CLASS = 8

/** Enlarges the demo school for benchmarks. Existing people don't change. */
export function grow(school: School, size: Size): School {
  const register = new Register(school, school.clock.now(), school.members)
  const staff = hire(register, size.staff)
  for (let at = 0; school.classes.length < size.classes; at += 1) openClass(register, school, staff, at)
  for (const schoolClass of school.classes) enrol(register, schoolClass, size.pupils)
  talk(school, staff.slice(0, size.conversations), size.messages)
  askForLeave(school, size.leaves)
  return school
}

function hire(register: Register, total: number): Member[] {
  const present = register.members.filter(({ uniquecode }) => uniquecode.startsWith('usr')).length
  return Array.from({ length: total - present }, (_, at) =>
    register.add('usr', { ...nameAt(at + 400), depart_id: String(5 + (at % 4)), role_id: '7' }),
  )
}

/** Creates a class with a head teacher and seven other teachers. */
function openClass(register: Register, school: School, staff: Member[], at: number) {
  const grades = GRADES.filter(({ stage }) => stage === 1 || stage === 2)
  const [{ year }] = school.classes
  const number = FIRST_CLASS_NUMBER + Math.floor(at / grades.length)
  const added = schoolClass(FIRST_CLASS + at, year, grades[at % grades.length].value, number, '')
  school.classes.push(added)
  for (let place = 0; place < SUBJECTS_IN_CLASS; place += 1) {
    const teacher = staff[(at * SUBJECTS_IN_CLASS + place) % staff.length]
    register.joinClass(teacher, added, place ? 7 : 5, '语文')
  }
}

/** Adds students to a class, each with two guardians. */
function enrol(register: Register, to: SchoolClass, pupils: number) {
  while (to.stunum < pupils) {
    const family = register.members.length
    const [first, second] = [1, 2].map((at) => register.add('par', nameAt(family * 2 + at, family)))
    const pupil = register.add('stu', { ...nameAt(family, family), ...guardians(first, second) })
    register.joinClass(pupil, to, 9)
  }
}

/**
 * Creates messages. The last one in each conversation is recent; the others are distributed over the school's classes.
 */
function talk(school: School, partners: Member[], total: number) {
  const { messages } = school.chat
  const head = school.members.find(({ nick }) => nick === 'admin')!
  const [sample] = messages
  for (let at = messages.length; at < total; at += 1) {
    const partner = partners[at % partners.length]
    const { fromid } = school.classes[at % school.classes.length]
    const isDirect = at >= total - partners.length
    messages.push({
      ...sample,
      cid: ++school.lastId,
      uuid: `grown-${at}`,
      type: isDirect ? 'friend' : 'group',
      send: partner.uniquecode,
      toId: isDirect ? head.uniquecode : fromid,
      username: partner.name,
      content: '明天的会改到三点。',
      msg: 1,
      timestamp: school.clock.now() - (total - at) * 60,
      reader: isDirect ? [] : [head.uniquecode],
    })
  }
}

/** Creates leaves for which it is the head's turn, after others have approved them. */
function askForLeave(school: School, total: number) {
  const { leaves } = school.leave
  const chain = ['leader', 'admin'].map((account) => school.members.find(({ nick }) => nick === account)!)
  const sample = leaves.find(({ leaveclass }) => leaveclass === 2)!
  for (let at = 0; at < total; at += 1) {
    leaves.push({
      ...sample,
      id: ++school.lastId,
      status: 0,
      approver: chain.map(({ mem_id, name }) => ({ id: String(mem_id), name, result: 0 })),
      extension: undefined,
      create_time: sample.create_time + at,
    })
  }
}
