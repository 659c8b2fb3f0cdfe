/*
 * Creates the demo's people and links them to classes, departments and a chat group. All steps
 * work on one `Register`, which numbers people in the order they are added, and they build on each
 * other: later steps find earlier people by nick or position, and check which classes already have
 * a head. Where a name isn't written out, `nameAt` derives it from a number, and `guardians` ties
 * a student to parents who were added before.
 */
import { Register } from './register.ts'
import type { Member, Name, Units } from './register.ts'
import { BUREAU_ID, DISTRICT_ID, GRADES, LEVEL } from './units.ts'

/**
 * The accounts shown by the start command and in the README. All have the password below. With an `edition`, an account
 * can't sign in to another one.
 */
export const ACCOUNTS: { account: string; who: string; edition?: string }[] = [
  { account: 'teacher', who: '班主任，兼教另一个班' },
  { account: 'colleague', who: '任课老师，教同样两个班' },
  { account: 'office', who: '行政人员，不带班' },
  { account: 'leader', who: '请假抄送领导，带一个班' },
  { account: 'dorm', who: '宿管' },
  { account: 'gate', who: '门卫' },
  { account: 'admin', who: '校长、系统管理员' },
  { account: 'student', who: '学生' },
  { account: 'parent', who: '家长，两个孩子', edition: 'Dorrimel' },
  { account: 'bureau', who: '市教体局（登录页切换到教体版）' },
  { account: 'bureau2', who: '区教体局（登录页切换到教体版）' },
  { account: 'newcomer', who: '还没有加入学校的老师', edition: 'Pellaby' },
]
/**
 * Holds for a member until `passwords` has an entry for their code.
 */
export const PASSWORD = 'torvane2026'

const WRITE_JOBS = 'electronic.job/add'
const PUBLISH_TASKS = 'electronic.task/add'
const ALL_NODES = [
  WRITE_JOBS,
  PUBLISH_TASKS,
  'electronic.notice/add',
  'electronic.check/add',
  'electronic.circle/add',
  'electronic.safety/add',
  'unit.enroll/verify',
  'course.timetable/classtimetable',
  'course.timetable/gradetimetable',
]

/** The id of a custom chat group, and its members' roles. */
export const CLUB_ID = 9001
/**
 * Replaces the number that `add` derives from the id, for one person at the demo school and one at
 * school 102.
 */
const SHARED_MOBILE = '13800009999'

/**
 * The order matters. Each `add` takes the next id, so a person inserted early shifts the ids,
 * codes and avatars of everyone after them; new people belong at the end. The named staff come
 * first because the teachers only become heads of classes that are still without one, and the club
 * picks people by their position.
 */
export function seedMembers(units: Units, now: number): Member[] {
  const register = new Register(units, now)
  seedNamedStaff(register)
  seedTeachers(register)
  seedFamilies(register)
  seedNeighbours(register, units)
  seedClub(register)
  seedOddClasses(register, units)
  seedCaretaker(register)
  seedDistrictOffice(register)
  return register.members
}

function seedNamedStaff(register: Register) {
  // The first person added, so with the start data of `seedCommon` the id is 1001 and the code
  // "usr1001". `role_name` isn't given: `add` derives it from `role_id`, here 班主任,任课教师,教研员.
  const teacher = register.add('usr', {
    nick: 'teacher',
    name: '林晓琳',
    initials: 'lxl',
    gender: 2,
    depart_id: '5,2',
    role_id: '5,7,15',
    grade_ids: '8',
    subject_ids: '1',
    nodes: [WRITE_JOBS],
  })
  // Role 5 makes her the head of this class, so `seedTeachers` finds it taken; in the next class
  // she only teaches.
  register.joinClass(teacher, register.classAt(3), 5, '语文')
  register.joinClass(teacher, register.classAt(4), 7, '语文')

  register.add('usr', {
    nick: 'office',
    name: '许文博',
    initials: 'xwb',
    gender: 1,
    depart_id: '2',
    role_id: '2',
  })

  const leader = register.add('usr', {
    nick: 'leader',
    name: '周志明',
    initials: 'zzm',
    gender: 1,
    depart_id: '3',
    role_id: '8',
    grade_ids: '9',
    subject_ids: '2',
  })
  register.joinClass(leader, register.classAt(5), 5, '数学')
  register.headDepartment(leader, 3)

  register.add('usr', {
    nick: 'gate',
    name: '田建国',
    initials: 'tjg',
    gender: 1,
    depart_id: '4',
    role_id: '20',
  })

  const admin = register.add('usr', {
    nick: 'admin',
    name: '沈静怡',
    initials: 'sjy',
    gender: 2,
    depart_id: '1',
    role_id: '1,3,10,255',
    grade_ids: GRADES.map(({ value }) => value).join(),
    nodes: ALL_NODES,
  })
  register.headDepartment(admin, 1)

  // `role_name` is given here because the one derived from "1,255" would be 校长,系统管理员, which
  // doesn't suit a bureau.
  const bureau = register.add('usr', {
    nick: 'bureau',
    name: '顾景行',
    initials: 'gjx',
    gender: 1,
    school_id: BUREAU_ID,
    level: LEVEL.city,
    depart_id: '51',
    role_id: '1,255',
    role_name: '局长',
    nodes: [PUBLISH_TASKS],
  })
  register.headDepartment(bureau, 51)

  const district = register.add('usr', {
    nick: 'bureau2',
    name: '叶秋月',
    initials: 'yqy',
    gender: 2,
    school_id: DISTRICT_ID,
    level: LEVEL.district,
    depart_id: '81',
    role_id: '1,255',
    role_name: '局长',
    nodes: [PUBLISH_TASKS],
  })
  register.headDepartment(district, 81)
}

const TEACHING = [
  { depart_id: '5', subject_ids: '1', note: '语文' },
  { depart_id: '6', subject_ids: '2', note: '数学' },
  { depart_id: '7', subject_ids: '3', note: '英语' },
  { depart_id: '8', subject_ids: '7', note: '体育' },
]

/** A teacher of English in both of `teacher`'s classes, without further rights. */
const COLLEAGUE = 10

function seedTeachers(register: Register) {
  for (let index = 0; index < 20; index += 1) {
    // `note` belongs to the class membership and not to the member, so it is split off before the
    // rest is spread into the new person.
    const { note, ...place } = TEACHING[index % TEACHING.length]!
    const schoolClass = register.classAt(index)
    // Read before `joinClass`, which may fill `headercode`. Classes 3 and 5 have their heads from
    // `seedNamedStaff`, so the teachers with index 3 and 5 only teach there.
    const isHead = !schoolClass.headercode
    const teacher = register.add('usr', {
      ...nameAt(index + 3),
      ...place,
      ...(index === COLLEAGUE && { nick: 'colleague' }),
      role_id: isHead ? '5,7' : '7',
      grade_ids: String(schoolClass.grade_id),
    })
    register.joinClass(teacher, schoolClass, isHead ? 5 : 7, note)
    // Everyone teaches two neighbouring classes, and the last wraps to the first: index 6 gets
    // classes 6 and 0. Index 10 gets 3 and 4, the same as `teacher`.
    register.joinClass(teacher, register.classAt(index + 1), 7, note)
    // The first four teachers, one for each subject, head departments 5 to 8.
    if (index < TEACHING.length) register.headDepartment(teacher, Number(place.depart_id))
  }
  register.add('usr', { ...nameAt(30), nick: 'dorm', depart_id: '4', role_id: '19' })
  register.headDepartment(register.add('usr', { ...nameAt(31), depart_id: '4,10', role_id: '10' }), 4)
  register.headDepartment(register.add('usr', { ...nameAt(32), depart_id: '2,9', role_id: '2' }), 2)
}

function seedFamilies(register: Register) {
  const father = register.add('par', { nick: 'parent', name: '陆嘉树', initials: 'ljs', gender: 1 })
  const mother = register.add('par', { name: '夏婉清', initials: 'xwq', gender: 2 })
  // The parents must exist by now, as the children store their ids. Both children share this
  // object's values.
  const family = guardians(father, mother)
  const son = { nick: 'student', name: '陆子墨', initials: 'lzm', gender: 1 as const, ...family }
  const daughter = { name: '陆可心', initials: 'lkx', gender: 2 as const, ...family }
  register.joinClass(register.add('stu', son), register.classAt(3), 9)
  register.joinClass(register.add('stu', daughter), register.classAt(0), 9)

  for (let index = 0; index < 77; index += 1) {
    // The first guardian and the child share the surname for `index`; the second takes the one
    // five places on. For index 1 these are 林梦瑶, 方嘉树 and the child 林书恒.
    const first = register.add('par', nameAt(index * 2 + 40, index))
    // Every third child, starting with index 0, has a single guardian.
    const second = index % 3 ? register.add('par', nameAt(index * 2 + 41, index + 5)) : undefined
    const child = { ...nameAt(index * 2 + 47, index), ...guardians(first, second) }
    // The 77 children spread evenly, eleven to each of the seven classes that `classAt` goes
    // through.
    register.joinClass(register.add('stu', child), register.classAt(index), 9)
  }
}

/** Creates the heads of other schools, more people of the bureau, and special cases for signing in. */
function seedNeighbours(register: Register, units: Units) {
  // The 0 is kept, as `add` only puts in the demo school when `school_id` is missing.
  register.add('usr', { ...nameAt(201), nick: 'newcomer', school_id: 0, grade_ids: '8', subject_ids: '1' })
  register.add('usr', { ...nameAt(202), mobile: SHARED_MOBILE, depart_id: '8', role_id: '7' })
  register.add('usr', { ...nameAt(203), mobile: SHARED_MOBILE, school_id: 102, role_id: '7' })
  units.schools.slice(1).forEach((school, index) => {
    register.add('usr', { ...nameAt(210 + index), school_id: school.id, role_id: '1' })
  })
  for (let index = 0; index < 6; index += 1) {
    const place = { school_id: BUREAU_ID, level: LEVEL.city, depart_id: String(52 + index) }
    register.add('usr', { ...nameAt(220 + index), ...place })
  }
}

/**
 * Creates four classes that `admin` manages: without students, without teachers, a normal one, and one with two heads.
 */
function seedOddClasses(register: Register, units: Units) {
  const admin = register.members.find(({ nick }) => nick === 'admin')!
  const sizes = [
    { heads: 1, students: 0 },
    { heads: 0, students: 2 },
    { heads: 1, students: 2 },
    { heads: 2, students: 2 },
  ]
  // One counter runs through all four classes, so that no two families or heads get the same
  // number: the first head is 300, the first two students' families are 301 and 302.
  let person = 300
  // Takes the last four classes, in the order of `sizes`.
  units.classes.slice(-sizes.length).forEach((schoolClass, index) => {
    const teaching = {
      depart_id: '5',
      role_id: '5,7',
      grade_ids: String(schoolClass.grade_id),
      subject_ids: '1',
    }
    // With two heads, both enter the class's lists, but only the first becomes its `header`.
    for (let count = 0; count < sizes[index].heads; count += 1)
      register.joinClass(register.add('usr', { ...nameAt(person++), ...teaching }), schoolClass, 5, '语文')
    for (let count = 0; count < sizes[index].students; count += 1) {
      const family = person++
      const guardian = register.add('par', nameAt(family))
      register.joinClass(
        register.add('stu', { ...nameAt(family + 7, family), ...guardians(guardian) }),
        schoolClass,
        9,
      )
    }
    // Must follow the heads' `joinClass`, which enters the first head as master. `header` stays as
    // it is, so managing a class and heading it are separate here.
    Object.assign(schoolClass, { mastercode: admin.uniquecode, masterid: admin.mem_id })
  })
}

/** Creates the second head of 总务处, who is always on duty. */
function seedCaretaker(register: Register) {
  // Added to the head that `seedTeachers` gave department 4, not in place of them. Without a
  // `role_id`, this person is not among the teachers that `seedDuty` rotates.
  register.headDepartment(register.add('usr', { ...nameAt(33), nick: 'caretaker', depart_id: '4' }), 4)
}

function seedDistrictOffice(register: Register) {
  for (let index = 0; index < 8; index += 1) {
    // The eight people take turns in departments 81, 82 and 83, so the last one gets only two.
    const place = { school_id: DISTRICT_ID, level: LEVEL.district, depart_id: String(81 + (index % 3)) }
    register.add('usr', { ...nameAt(340 + index), ...place })
  }
}

function seedClub(register: Register) {
  const names = ['teacher', 'leader', 'office']
  // Positions 8 to 10 are the teachers with index 1 to 3, as seven named people come before them.
  // Adding named staff would change who is in the club.
  const members = register.members.filter(
    (member, index) => names.includes(member.nick) || (index > 7 && index < 11),
  )
  // Members keep the register's order, so `teacher` comes first and is the one with level 9.
  members.forEach((member, index) => {
    member.groupes.push({ group_id: CLUB_ID, fromid: String(CLUB_ID), level: index ? 0 : 9 })
  })
}

/**
 * Gives the fields to spread into a student. The relation follows from the guardian's gender;
 * without a second guardian, the id is 0 and the relation empty.
 */
export function guardians(first: Member, second?: Member) {
  const relation = (member?: Member) => (member ? (member.gender === 1 ? '爸爸' : '妈妈') : '')
  return {
    firstparent: first.mem_id,
    first_relation: relation(first),
    secondparent: second?.mem_id ?? 0,
    second_relation: relation(second),
  }
}

/**
 * Entries are cut by position: one character of the surname, then its initial. A surname of two
 * characters would leave its second one in the initials.
 */
const SURNAMES = '陈c,林l,周z,沈s,许x,顾g,方f,叶y,苏s,陆l,宋s,唐t,韩h,郑z,梁l,谢x,孟m,秦q,江j,夏x,白b,罗l,田t'
  .split(',')
  .map((entry) => ({ name: entry.slice(0, 1), initials: entry.slice(1) }))

/** Given names, each with its initials and 1 for a man's or 2 for a woman's name. */
const GIVEN_NAMES = [
  ...['思远sy1', '静怡jy2', '浩然hr1', '雨桐yt2', '志明zm1', '晓琳xl2', '子谦zq1', '婉清wq2', '俊杰jj1'],
  ...['佳宁jn2', '文博wb1', '欣悦xy2', '一凡yf1', '诗涵sh2', '建国jg1', '若溪rx2', '天佑ty1', '梦瑶my2'],
  ...['嘉树js1', '可心kx2', '明轩mx1', '语嫣yy2', '景行jx1', '秋月qy2', '书恒sh1'],
].map((entry) => ({
  name: entry.slice(0, 2),
  initials: entry.slice(2, 4),
  gender: entry.endsWith('1') ? (1 as const) : (2 as const),
}))

/**
 * A name for a number. The two lists' lengths have no common factor, so hundreds of names come before one is repeated.
 */
export function nameAt(index: number, family = index): Name {
  // The surname follows `family` and the given name `index`, so relatives can share the first and
  // differ in the second. `nameAt(40, 0)` takes surname 0 and given name 40 % 25 = 15: 陈若溪, "crx",
  // a woman.
  const surname = SURNAMES[family % SURNAMES.length]!
  const given = GIVEN_NAMES[index % GIVEN_NAMES.length]!
  return {
    name: surname.name + given.name,
    initials: surname.initials + given.initials,
    gender: given.gender,
  }
}
