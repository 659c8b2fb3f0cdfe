/*
 * Fills a school with sample data for the class features. The exported function stores the import
 * template, lets two helpers write applications and duties straight into the school it was given,
 * and returns the tables that the other helpers compute. Dates count from the start of the current
 * day by the school's clock, so they move along with it. Much of the rest is picked by position in
 * a list, so reordering the classes or their members changes who gets what.
 */
import { DAY, HOUR, named, SCHOOL_ID, startOfDay, studentsOf, teachersOf } from '../core/index.ts'
import type { Member, Registration, School, SchoolClass } from '../core/index.ts'
import { COLUMNS, TEMPLATE } from './import.ts'
import { drawQrcode, newClass, usualName } from './records.ts'
import { REFUSED, STUDENT, TEACHER, WAITING } from './roster.ts'
import { withCheckDigit } from './students.ts'
import type { ClassTables, CountDay, LearningRecord, StudentFile } from './tables.ts'
import { workbookOf } from './workbook.ts'

/** Positions of special cases in `school.classes`. */
const AT = { waiting: 2, headed: 3, taught: 4, transfer: 5, refused: 6, withoutQrcode: 9 }
const UNAPPROVED_ID = 31

export function seedClassTools(school: School): ClassTables {
  const today = startOfDay(school.clock.now())
  const teacher = named(school, 'teacher')
  const headed = school.classes[AT.headed]
  // The class at position 9 gets no entry in `qrcodes`, so looking it up there gives undefined.
  const withQrcode = school.classes.filter((_, at) => at !== AT.withoutQrcode)
  school.files.put(TEMPLATE, () => workbookOf([COLUMNS]))
  seedApplicants(school, teacher)
  seedDuties(school)
  return {
    unapproved: [unapprovedClass(headed, teacher)],
    qrcodes: new Map(withQrcode.map((schoolClass) => [schoolClass.id, drawQrcode(school, schoolClass)])),
    students: new Map(school.classes.flatMap((schoolClass) => studentFiles(school, schoolClass))),
    shared: new Map([[teacher.uniquecode, { tmppwd: '730518', sharenum: 3 }]]),
    losses: [
      { id: 1, class_id: headed.id, datetime: today - 12 * DAY, outs: 1 },
      { id: 2, class_id: headed.id, datetime: today - 45 * DAY, outs: 2 },
    ],
    learning: studentsOf(school, headed.id).flatMap((student, at) => learningOf(student, at, today)),
    enrollWindows: [{ school_id: SCHOOL_ID, enrollstart: today - 10 * DAY, enrollend: today + 20 * DAY }],
    countdays: seedCountdays(school, teacher, today),
  }
}

/** Duties shown after the names of students, starting with the second. */
const DUTIES = ['班长', '学习委员', '', '语文课代表', '体育委员', '', '数学课代表']

function seedDuties(school: School) {
  for (const { id } of school.classes)
    studentsOf(school, id)
      .slice(1)
      .forEach(({ classes }, at) => {
        // The entry is looked up by class, as a member can be in several and the note belongs to
        // one of them. The second student gets `DUTIES[0]`, the fourth the empty `DUTIES[2]`, and
        // those after the eighth ''.
        classes.find(({ class_id }) => class_id === id)!.note = DUTIES[at] ?? ''
      })
}

function seedApplicants(school: School, teacher: Member) {
  const apply = (
    { uniquecode, name }: Member,
    at: number,
    role: Registration['role'],
    note: string,
    status = WAITING,
  ) => {
    // Numbers by length, so ids stay unique only while existing entries are numbered from 1
    // without gaps.
    const id = school.registrations.length + 1
    school.registrations.push({ id, uniquecode, name, class_id: school.classes[at].id, role, note, status })
  }
  apply(teacher, AT.waiting, TEACHER, '语文')
  apply(teacher, AT.refused, TEACHER, '语文', REFUSED)
  // Needs at least two students in that class, and the next line a teacher in the other one:
  // `apply` destructures the member and would throw on undefined.
  apply(studentsOf(school, school.classes[AT.taught].id)[1], AT.headed, STUDENT, '')
  apply(teachersOf(school, school.classes[AT.transfer].id)[0], AT.headed, TEACHER, '信息科技')
}

function unapprovedClass(neighbour: SchoolClass, master: Member): SchoolClass {
  // The new number goes in before `usualName` runs, so that the name is derived from it and not
  // from the neighbour's.
  const fields = { ...neighbour, class_name: 3, classmotto: '笃学尚行' }
  return { ...newClass(UNAPPROVED_ID, master, { ...fields, username: usualName(fields) }), status: -1 }
}

/** The ID numbers contain the region 990101, which doesn't exist, so they can't belong to anybody. */
function studentFiles(school: School, { id, year, grade_id }: SchoolClass): [string, StudentFile][] {
  // `parseInt` stops at the first character that isn't a digit. A year starting with 2025 and a
  // `grade_id` of 8 give 2013.
  const born = parseInt(year) - grade_id - 4
  return studentsOf(school, id).map(({ uniquecode, mem_id, gender }, at) => {
    // Makes exactly 17 digits: region 6, year 4, month 01 to 08, day 10 to 27, class 10 to 99,
    // gender 1. With `mem_id` 10, the first place and class 14, the part after the year is 031024.
    // The gender must come last, as `addStudent` reads it from there: odd is 1, even is 2.
    const idcard = withCheckDigit(
      `990101${born}0${1 + (mem_id % 8)}${10 + (at % 18)}${10 + (id % 90)}${gender}`,
    )
    return [uniquecode, { idcard, studentno: `G${idcard}`, yearmonth: '' }]
  })
}

const LESSONS = [
  ['同步课堂', '《春》朗读与赏析'],
  ['专题训练', '有理数的加减混合运算'],
  ['本校资源', 'Unit 3 My School Day 听力'],
  ['同步课堂', '《济南的冬天》写景的顺序'],
  ['微课', '显微镜的使用'],
  ['专题训练', '一元一次方程应用题'],
  ['微课', '地球的自转与昼夜交替'],
]

/** A student's learning records. The first student has more than one page. */
function learningOf({ uniquecode }: Member, place: number, today: number): LearningRecord[] {
  // The students get 13, 10, 7 and 4 records by place, and from the fifth on 2.
  return Array.from({ length: Math.max(13 - place * 3, 2) }, (_, at) => {
    const [module_name, title_name] = LESSONS[(at + place) % LESSONS.length]
    const datetime = today - at * DAY - 4 * HOUR - ((at * 7 + place) % 12) * 300
    // Ids leave 20 per student, more than the 13 records one can have, so they don't collide: 1 to
    // 13, then 21 to 30. The percentage cycles through 100, 85, 70 and 55.
    return {
      id: place * 20 + at + 1,
      uniquecode,
      module_name,
      title_name,
      datetime,
      percent: 100 - ((at + place) % 4) * 15,
    }
  })
}

function seedCountdays(school: School, { uniquecode }: Member, today: number): CountDay[] {
  const { id, grade_id } = school.classes[AT.headed]
  const ofClass = { type: 0, classids: String(id) }
  const days: (Partial<CountDay> & Pick<CountDay, 'title' | 'endtime'>)[] = [
    { title: '期末考试', endtime: today + 18 * DAY, top: 1, remind: 4, info: '带好准考证和2B铅笔' },
    { title: '校园艺术节', endtime: today + 101 * DAY },
    { title: '年级研学旅行', endtime: today + 100 * DAY, type: 1, gradeids: String(grade_id) },
    { title: '家长会', endtime: today + 3 * DAY + 15.5 * HOUR, timeunit: 0, remind: 3, ...ofClass },
    { title: '古诗词背诵比赛', endtime: today + 2 * DAY, remind: 3, info: '每组推选两人', ...ofClass },
    { title: '期中考试', endtime: today - 30 * DAY },
  ]
  const usual = { type: 2, classids: '', gradeids: '', timeunit: 1, remind: 0, info: '', top: 0 }
  // The order of the spreads matters: a day's own fields replace the usual ones, which make it a
  // countdown for the whole school.
  return days.map((day, at) => ({ ...usual, ...day, id: at + 1, school_id: SCHOOL_ID, memcode: uniquecode }))
}
