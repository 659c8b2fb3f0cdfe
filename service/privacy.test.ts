// @vitest-environment node
// Different people call every operation with the fields of rows from all tables. They must neither receive a text from
// a row that isn't for them, nor change it. New operations are included automatically. A new table is private to the
// people named in its rows, unless its subject's `readers` allow others.
import type { IncomingMessage } from 'node:http'
import { isDeepStrictEqual } from 'node:util'
import { beforeEach, expect, test, vi } from 'vitest'
import { classById, JOINED, savePlace, TEACHER } from './classes/roster.ts'
import {
  childrenOf,
  classesOf,
  everybody,
  guardiansOf,
  isRecord,
  isStaff,
  list,
  named,
  SCHOOL_ID,
  ownSchool,
  staffOf,
  studentsOf,
  unitOf,
} from './core/index.ts'
import type { Fields, Member, School, Subject } from './core/index.ts'
import type { Asker } from './core/readers.ts'
import { run } from './core/rest.ts'
import { operations } from './core/routes.ts'
import { SchoolService } from './core/service.ts'
import { openSession } from './core/sessions.ts'
import { seedSchool } from './school.ts'
import * as subjects from './subjects.ts'

interface Reader extends Asker {
  /** codes and ids of the reader, their children and the children's guardians */
  family: string[]
  isStaff: boolean
  /** ids of the people whom everybody in the school may call about a repair */
  repairers: number[]
}
type Rule = (row: Fields, reader: Reader) => boolean

const classmatesAndTeachers: Rule = ({ classes }, reader) =>
  (classes as Fields[]).some(({ class_id }) => reader.classes.some(({ id }) => id === class_id))
/** Also allows classes of other schools that a teacher belongs to as a guest. */
const ownOrJoined: Rule = (row, reader) =>
  ownSchool(row, reader) || reader.classes.some(({ id }) => id === row.id)
const employee: Rule = ({ uniquecode }) => String(uniquecode).startsWith('usr')

/** Who can read common tables or some of their fields, besides the people named in a row. */
const COMMON: Record<string, Rule> = {
  bureaus: everybody,
  schools: everybody,
  datatypes: everybody,
  departments: ownSchool,
  classes: ownOrJoined,
  semesters: ownSchool,
  unitSettings: ownSchool,
  members: (row, reader) => classmatesAndTeachers(row, reader) || (reader.isStaff && ownSchool(row, reader)),
  // Public posts show their authors' names.
  'members.name': employee,
  'members.role_name': employee,
  'members.mobile': ({ mem_id }, { repairers }) => repairers.includes(Number(mem_id)),
}

const ofSubjects = Object.entries<Subject<unknown>>(subjects).flatMap(([key, { readers = {} }]) =>
  Object.entries<Rule>(readers).map(([table, rule]) => [`${key}.${table}`, rule]),
)
const READERS: Record<string, Rule> = { ...COMMON, ...Object.fromEntries(ofSubjects) }

const CODE = /^(usr|stu|par)\d+$/
const ID_FIELD = /^(mem_?id|(first|second)parent|owner|repaierid)$/
/** Texts that are private: words, phone and ID numbers. Codes, dates and paths must stay, as operations need them. */
const PERSONAL = /\p{sc=Han}|^1\d{10}$|^\d{17}[\dX]$/u
const ROWS_OF_EACH_TABLE = 2

interface Row {
  table: string
  row: Fields
}

function rowsOf(value: unknown, table = ''): Row[] {
  if (value instanceof Map)
    return [...value].flatMap(([key, row]) =>
      isRecord(row) ? { table, row: Object.assign(row, { key }) } : [],
    )
  if (Array.isArray(value)) return value.filter(isRecord).map((row) => ({ table, row }))
  if (!isRecord(value) || ['files', 'clock', 'sessions'].includes(table)) return []
  return Object.entries(value).flatMap(([name, part]) => rowsOf(part, table ? `${table}.${name}` : name))
}

const peopleIn = (row: Fields) =>
  Object.entries(row).flatMap(([field, value]) =>
    isRecord(value) ? [] : list(value).filter((one) => CODE.test(one) || ID_FIELD.test(field)),
  )

const isAbout = (reader: Reader, row: Fields) => peopleIn(row).some((one) => reader.family.includes(one))
const isFor = (reader: Reader, row: Fields, table: string, inherited = false): boolean =>
  isAbout(reader, row) || (READERS[table]?.(row, reader) ?? (inherited && !peopleIn(row).length))

/** Replaces texts that the reader must not see by unique marks. Returns the place of each mark. */
function markTexts(rows: Row[], reader: Reader): string[] {
  const places: string[] = []
  const newMark = (place: string) => `«${places.push(place) - 1}»`
  const mark = (row: Fields, table: string, isOuterOpen: boolean) => {
    const isOpen = isFor(reader, row, table, isOuterOpen)
    for (const [field, value] of Object.entries(row)) {
      const place = `${table}.${field}`
      if (typeof value === 'string') {
        if (!isOpen && PERSONAL.test(value) && !READERS[place]?.(row, reader))
          row[field] = value + newMark(place)
      } else if (typeof value === 'object') {
        // Seeds may share some of these objects between rows, so copy them.
        const own: unknown = (row[field] = structuredClone(value))
        for (const part of [own].flat()) if (isRecord(part)) mark(part, place, isOpen)
      }
    }
    // Needed for records that only contain numbers.
    if (!isOpen) row.mark = newMark(table)
  }
  for (const { row, table } of rows) mark(row, table, false)
  return places
}

function readerOf(school: School, member?: Member): Reader {
  const children = member ? [member, ...childrenOf(school, member)] : []
  const family = [...children, ...guardiansOf(school, children)]
  const isEmployee = Boolean(member && isStaff(member))
  const units = [member?.school_id]
  while (isEmployee && units.at(-1)) units.push(unitOf(school, units.at(-1)!)?.bureau)
  return {
    family: family.flatMap(({ uniquecode, mem_id }) => [uniquecode, String(mem_id)]),
    classes: member ? classesOf(school, member) : [],
    units: units.filter(Boolean),
    isStaff: isEmployee,
    repairers: staffOf(school, member?.school_id ?? 0)
      .map(({ mem_id }) => mem_id)
      .filter((id) => school.repair.workers.has(id)),
  }
}

/** Creates requests about a student and their class, each with the fields of another row, private rows first. */
function requestsAbout(victim: Member, rows: Row[], reader: Reader): Fields[] {
  const { uniquecode, mem_id, school_id, grade_ids, classes } = victim
  const [{ class_id, fromid }] = classes
  const about = {
    ...{ memcode: uniquecode, stuid: uniquecode, mid: uniquecode, uniquecode, mem_id, memid: mem_id },
    ...{ class_id, classid: class_id, classcode: fromid, grade_id: grade_ids, gradeid: grade_ids },
    ...{ school_id, schoolid: school_id, unit_id: school_id, flag: 'stu' },
  }
  const counts = new Map<string, number>()
  const openness = ({ table, row }: Row) => Number(isFor(reader, row, table))
  const sorted = [...rows].sort((a, b) => openness(a) - openness(b))
  return sorted.flatMap(({ table, row }) => {
    const count = (counts.get(table) ?? 0) + 1
    counts.set(table, count)
    return count > ROWS_OF_EACH_TABLE ? [] : structuredClone({ ...about, ...row, ids: row.id, msgid: row.id })
  })
}

/** Fields that change whenever anybody views a record. */
const COUNTERS = /^(play|praisers|collectors|ratings|looks|looknum)$/

/** Remembers others' rows. The returned function tells which fields have changed, and which tables have lost a row. */
function watchOthers(school: School, reader: Reader) {
  const rows = rowsOf(school).filter(({ row }) => !isAbout(reader, row))
  const before = rows.map(({ row }) => structuredClone(row))
  return () => {
    const kept = new Set(rowsOf(school).map(({ row }) => row))
    return rows.flatMap(({ table, row }, at) => {
      if (!kept.has(row)) return `${table} lost a row`
      const fields = Object.keys(row).filter((field) => !COUNTERS.test(field))
      return fields
        .filter((field) => !isDeepStrictEqual(row[field], before[at][field]))
        .map((field) => `${table}.${field}`)
    })
  }
}

/** The private fields that operations have revealed, with the operations' names, and what they changed for others. */
async function findings(find: (school: School) => Member | undefined, isGuest = false) {
  const school = seedSchool('2026-03-10 09:00')
  const service = new SchoolService(school)
  const member = find(school)
  let authorization = member ? openSession(school, member).token : ''
  const call = (name: string, params: Fields) =>
    run(service, name, params, { headers: { authorization, host: 'school' } } as IncomingMessage)
  if (isGuest) authorization = (await call('GET /Unit.Member/pwdLogin', { guest: 1 })).token!

  const rows = rowsOf(school)
  const reader = readerOf(school, member)
  const [{ class_id }] = named(school, 'student').classes
  const victim = studentsOf(school, class_id).find(({ nick }) => nick !== 'student')!
  const requests = requestsAbout(victim, rows, reader)
  const places = markTexts(rows, reader)
  const changes = watchOthers(school, reader)
  const read: Record<string, string[]> = {}
  for (const name of operations.keys())
    for (const params of requests) {
      const marks = JSON.stringify(await call(name, params)).match(/(?<=«)\d+(?=»)/g) ?? []
      for (const place of new Set(marks.map((mark) => places[Number(mark)])))
        read[place] = [...new Set([...(read[place] ?? []), name])]
    }
  service.close()
  return { read, changed: [...new Set(changes())] }
}

const PATIENCE = { timeout: 120_000 }

beforeEach(() => void vi.spyOn(console, 'info').mockReturnValue())

/** A parent without a child in the class that the requests are about. */
const parentElsewhere = (school: School) => {
  const [{ class_id }] = named(school, 'student').classes
  const isElsewhere = (member: Member) =>
    member.uniquecode.startsWith('par') && classesOf(school, member).every(({ id }) => id !== class_id)
  return school.members.find(isElsewhere)
}

/** A new member without a school, while everybody else who wrote something has none either. */
const oneOfManyNewcomers = (school: School) => {
  for (const { row } of rowsOf(school)) if (row.school_id === SCHOOL_ID) row.school_id = 0
  return named(school, 'newcomer')
}

const acceptedNewcomer = (school: School) => {
  const person = named(school, 'newcomer')
  const [{ class_id }] = named(school, 'student').classes
  const schoolClass = classById(school, class_id)
  savePlace(school, { person, schoolClass, role: TEACHER, note: '语文', status: JOINED })
  return person
}

test.each([
  ['a pupil', (school: School) => named(school, 'student')],
  ['a parent of another class', parentElsewhere],
  ['staff of another school', ({ members }: School) => members.find(({ school_id }) => school_id === 102)],
  ['a teacher of no school yet', (school: School) => named(school, 'newcomer')],
  ['one of many teachers of no school yet', oneOfManyNewcomers],
  ['a teacher whom a class let in from outside', acceptedNewcomer],
  ['a guest', () => undefined, true],
  ['nobody', () => undefined],
])('%s neither reads nor changes what is for others', PATIENCE, async (_, find, isGuest = false) => {
  const hint = 'These are for others. A subject’s `readers` let more in, but not to pupils’ names and numbers'
  expect(await findings(find, isGuest), hint).toEqual({ read: {}, changed: [] })
})

test('with the same requests a teacher reads and changes what a class needs', PATIENCE, async () => {
  const { read, changed } = await findings((school) => named(school, 'teacher'))
  const tables = ['leave.leaves', 'office.checklist', 'pay.bills', 'scores.exams.results']
  expect(Object.keys(read)).toEqual(expect.arrayContaining(tables))
  expect(changed).toEqual(expect.arrayContaining(['leave.leaves.status', 'members.firstparent']))
})
