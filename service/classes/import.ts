import { Done, guardiansOf, Refusal, refuse, text, Verbatim, whole } from '../core/index.ts'
import type { Call, Family, Member, School, SchoolClass } from '../core/index.ts'
import {
  changing,
  classById,
  JOINED,
  managed,
  placeOf,
  savePlace,
  STUDENT,
  teachesStudent,
} from './roster.ts'
import { addStudent, checkGuardian, isIdcard, readGuardian, setGuardians, studentWith } from './students.ts'
import { readWorkbook } from './workbook.ts'

export const TEMPLATE = '/template/student-template.xlsx'
export const COLUMNS = ['姓名', '身份证', '全国学籍号', '监护人姓名', '监护人关系', '监护人电话']

type Line = ReturnType<typeof linesOf>[number]

export const importing: Family = {
  // Each page of the import is one row of the worksheet.
  'POST /Unit.ClassMember/import': (call) => {
    const { params, member, school } = call
    const schoolClass = managed(classById(school, params.id), member)
    const lines = linesOf(school, text(params.url))
    if (params.act === 'check') return lines.length
    if (lines.every((line) => isImported(school, schoolClass, line)))
      return new Done('完成上传', lines.length)
    const line = lines[whole(params.index) - 1] ?? refuse('失败：没有这一行')
    const { row, name } = line
    try {
      return new Verbatim({ status: 200, msg: { row, name }, data: importLine(call, schoolClass, line) })
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return new Verbatim({ status: error.status, msg: { row, error: error.message, data: { name } } })
    }
  },
}

function sheetAt(school: School, url: string) {
  const bytes = school.files.read(url) ?? refuse('文件不存在')
  try {
    return readWorkbook(bytes)
  } catch {
    return refuse('文件已损坏或不是xlsx文件')
  }
}

/** The worksheet's rows. The first one contains the columns' names, in any order. */
function linesOf(school: School, url: string) {
  const [head, ...rows] = sheetAt(school, url)
  const letters = new Map([...(head?.cells ?? [])].map(([letter, title]) => [title, letter]))
  if (head && !letters.has(COLUMNS[0])) refuse('第一行字段名不可更改')
  return rows.map(({ row, cells }) => {
    const values = COLUMNS.map((title) => cells.get(letters.get(title) ?? '') ?? '')
    const [name, typed, studentno, guardian, relation, mobile] = values
    // A 全国学籍号 is a letter and the ID number, by which the family's registration finds the student.
    const ownNumber = studentno.slice(1).toUpperCase()
    const idcard = typed.toUpperCase() || (isIdcard(ownNumber) ? ownNumber : '')
    return { row, name, idcard, studentno, guardian, relation, mobile }
  })
}

const studentOf = (school: School, { idcard, studentno }: Line) =>
  studentWith(school, 'idcard', idcard) ?? studentWith(school, 'studentno', studentno)

function isImported(school: School, schoolClass: SchoolClass, line: Line): boolean {
  const student = studentOf(school, line)
  if (student?.name !== line.name || placeOf(school, schoolClass, student)?.status !== JOINED) return false
  return !(line.guardian || line.mobile) || hasGuardian(school, student, line)
}

const hasGuardian = (school: School, student: Member, { mobile }: Pick<Line, 'mobile'>) =>
  guardiansOf(school, [student]).some((guardian) => guardian.mobile === mobile)

/** Imports a row, and returns the student's member id. */
function importLine(call: Call, schoolClass: SchoolClass, line: Line): number {
  const { school, member } = call
  const { name, idcard, studentno } = line
  if (!name) refuse('姓名不能为空')
  if (!idcard && !studentno) refuse('身份证或全国学籍号填一个')
  if (idcard && !isIdcard(idcard)) refuse('身份证号错误')
  const guardian = readGuardian(line.guardian, line.relation, line.mobile)
  const known = studentOf(school, line)
  if (known && known.name !== name)
    refuse(`证件号已属于${teachesStudent(school, known, member) ? known.name : '其他学生'}`)
  if (!known) checkGuardian(call, guardian)
  const student = changing(call, schoolClass, () => {
    const person =
      known ?? addStudent(school, name, schoolClass.school_id, { idcard, studentno, yearmonth: '' })
    if (!guardiansOf(school, [person]).length) setGuardians(call, person, guardian)
    const place = placeOf(school, schoolClass, person)
    savePlace(school, { note: '', ...place, person, schoolClass, role: STUDENT, status: JOINED })
    return person
  })
  // An old list must not undo what the family has changed since.
  if (guardian && !hasGuardian(school, student, guardian)) refuse('监护人未更改')
  return student.mem_id
}
