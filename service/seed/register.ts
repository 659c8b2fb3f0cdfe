import { SCHOOL_ID } from './units.ts'
import type { Bureau, Department, SchoolClass, Unit } from './units.ts'

interface ClassMembership {
  id: number
  class_id: number
  fromid: string
  /** 5 head teacher, 7 teacher, 9 student */
  role: 5 | 7 | 9
  /** the subject that they teach */
  note: string
}

interface GroupMembership {
  group_id: number
  fromid: string
  level: number
}

export interface Member {
  mem_id: number
  /** "usr" for staff, "stu" for students or "par" for parents, followed by digits; a student's has 16 characters */
  uniquecode: string
  nick: string
  name: string
  /** initials in pinyin, to distinguish accounts that share a mobile number */
  initials: string
  gender: 1 | 2
  mobile: string
  avatar: string
  /** the address of a personal photo, or empty */
  background: string
  /** 0 until a school has accepted the member */
  school_id: number
  /** the school that a new member has applied to */
  applied_id?: number
  schoolcode: string
  depart_id: string
  role_id: string
  role_name: string
  grade_ids: string
  subject_ids: string
  /** for bureau staff: 1 city, 2 district */
  level?: number
  pushercode: string
  create_time: number
  nodes: string[]
  classes: ClassMembership[]
  groupes: GroupMembership[]
  firstparent: number
  secondparent: number
  first_relation: string
  second_relation: string
  classmemstatus: number
  guest?: 1
}

export interface Units {
  bureaus: Bureau[]
  schools: Unit[]
  departments: Department[]
  classes: SchoolClass[]
  /** The last id that was used. Ids of deleted accounts are never used again. */
  lastMember: number
}

export interface Name {
  name: string
  initials: string
  gender: 1 | 2
}

const POSITIONS: Record<string, string> = {
  1: '校长',
  2: '教务主任',
  5: '班主任',
  7: '任课教师',
  8: '分管领导',
  10: '维修调度',
  15: '教研员',
  19: '宿管',
  20: '门卫',
  255: '系统管理员',
}

export const FIRST_ID = 1001
const STUDENT_CODE_BASE = 2_010_000_000_000
/** The number of classes that `classAt` fills. Later ones get their people individually. */
const FILLED_CLASSES = 7
const MOBILE_BASE = 13800001000
const ACCOUNT_AGE = 400 * 86400

/**
 * Creates people in a fixed order, so that their codes are the same at every start. Subjects can add their own people
 * with `new Register(school, school.clock.now(), school.members)`.
 */
export class Register {
  constructor(
    private readonly units: Units,
    private readonly now: number,
    readonly members: Member[] = [],
  ) {}

  add(kind: 'usr' | 'stu' | 'par', person: Partial<Member> & Name): Member {
    const mem_id = ++this.units.lastMember
    const uniquecode = `${kind}${kind === 'stu' ? STUDENT_CODE_BASE + mem_id : mem_id}`
    const avatar = `/uploads/avatar/${kind}${mem_id}-${person.gender}.svg`
    const school_id = person.school_id ?? SCHOOL_ID
    const unit = [...this.units.schools, ...this.units.bureaus].find(({ id }) => id === school_id)
    const member: Member = {
      mem_id,
      uniquecode,
      nick: uniquecode,
      mobile: kind === 'stu' ? '' : String(MOBILE_BASE + mem_id - FIRST_ID),
      avatar,
      background: kind === 'par' ? '' : avatar,
      school_id,
      schoolcode: unit?.uniquecode ?? '',
      depart_id: '',
      role_id: '',
      role_name: positionNames(person.role_id ?? ''),
      grade_ids: '',
      subject_ids: '',
      pushercode: `PUSH${mem_id}`,
      create_time: this.now - ACCOUNT_AGE,
      nodes: [],
      classes: [],
      groupes: [],
      firstparent: 0,
      secondparent: 0,
      first_relation: '',
      second_relation: '',
      classmemstatus: 1,
      ...person,
    }
    this.members.push(member)
    return member
  }

  joinClass(member: Member, schoolClass: SchoolClass, role: ClassMembership['role'], note = '') {
    const id = schoolClass.id * 10000 + member.mem_id
    member.classes.push({ id, class_id: schoolClass.id, fromid: schoolClass.fromid, role, note })
    if (role === 9) {
      schoolClass.stunum += 1
      member.grade_ids = String(schoolClass.grade_id)
    }
    if (role !== 5) return
    schoolClass.headers.push(member.mem_id)
    schoolClass.headercodes.push(member.uniquecode)
    // A second head teacher is only added to the lists.
    if (schoolClass.header) return
    schoolClass.header = member.mem_id
    schoolClass.headercode = member.uniquecode
    schoolClass.mastercode = member.uniquecode
    schoolClass.masterid = member.mem_id
  }

  headDepartment(member: Member, id: number) {
    const department = this.units.departments.find((candidate) => candidate.id === id)
    if (!department) return
    department.header = [department.header, member.mem_id].filter(Boolean).join(',')
    department.headercode = [department.headercode, member.uniquecode].filter(Boolean).join(',')
  }

  /** The school's classes in turn, starting again after the last. */
  classAt(index: number): SchoolClass {
    return this.units.classes[index % FILLED_CLASSES]!
  }
}

function positionNames(role_id: string): string {
  const names = role_id.split(',').map((role) => POSITIONS[role])
  return names.filter(Boolean).join(',')
}
