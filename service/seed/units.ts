// The demo's bureaus, schools, departments and classes, and the lists of terms that they share.

export interface Unit {
  id: number
  uniquecode: string
  name: string
  logo: string
  /** The pictures at the top of the home page, as JSON: a list of {url}. */
  background: string
  address: string
  tel: string
  /** Comma list of school stages. */
  stage: string
  /** The id of the bureau above; 0 for none. */
  bureau: number
}

export interface Bureau extends Unit {
  level: number
  pid: number
}

export interface Department {
  id: number
  pid: number
  unit_id: number
  fromid: string
  username: string
  /** comma lists of the heads' ids and codes */
  header: string
  headercode: string
  avatar: string
}

export interface SchoolClass {
  id: number
  fromid: string
  school_id: number
  grade_id: number
  class_name: number
  username: string
  /** the same as `username` */
  classname: string
  stage: number
  /** the school year, such as "2025-2026" */
  year: string
  /** 1 in person, 2 online */
  type: number
  /** 1 active, -1 waiting for the school's approval, 0 disabled */
  status: number
  depart_id: number
  /** the head teacher's id; 0 for none */
  header: number
  headercode: string
  /** all head teachers */
  headers: number[]
  headercodes: string[]
  mastercode: string
  masterid: number
  avatar: string
  stunum: number
  classmotto: string
  tmppwd: string
}

const STAGES = { kindergarten: 0, primary: 1, junior: 2, senior: 3 }
export const SCHOOL_ID = 101
export const BUREAU_ID = 1
export const DISTRICT_ID = 2
/** The level of a bureau, its people and its notices. Schools have 0. */
export const LEVEL = { district: 1, city: 2 }

function unit(id: number, uniquecode: string, name: string, stage: string, bureau: number): Unit {
  const pictures = [1, 2, 3].map((scene) => ({ url: `/uploads/image/campus/${uniquecode}-${scene}.svg` }))
  return {
    id,
    uniquecode,
    name,
    logo: `/uploads/image/logo/${uniquecode}.svg`,
    background: JSON.stringify(pictures),
    address: `青禾市临溪区学府路${id}号`,
    tel: `0555-8800${String(id).padStart(3, '0')}`,
    stage,
    bureau,
  }
}

export function seedBureaus(): Bureau[] {
  return [
    { ...unit(BUREAU_ID, 'edu1', '青禾市教育体育局', '', 0), level: LEVEL.city, pid: 0 },
    {
      ...unit(DISTRICT_ID, 'edu2', '临溪区教育体育局', '', BUREAU_ID),
      level: LEVEL.district,
      pid: BUREAU_ID,
    },
  ]
}

export function seedSchools(): Unit[] {
  const { kindergarten, primary, junior, senior } = STAGES
  return [
    unit(SCHOOL_ID, 'sch101', '青禾实验学校', `${primary},${junior}`, BUREAU_ID),
    unit(102, 'sch102', '临溪第二小学', `${primary}`, DISTRICT_ID),
    unit(103, 'sch103', '晨光初级中学', `${junior}`, BUREAU_ID),
    unit(104, 'sch104', '松岭高级中学', `${senior}`, BUREAU_ID),
    unit(105, 'sch105', '小杉树幼儿园', `${kindergarten}`, DISTRICT_ID),
    unit(106, 'sch106', '望江路小学', `${primary}`, BUREAU_ID),
  ]
}

/** A department's name, the number of its picture and, if it belongs to another department, that one's name. */
const SCHOOL_DEPARTMENTS: [string, number, string?][] = [
  ['校长室', 1],
  ['教务处', 4, '校长室'],
  ['德育处', 17, '校长室'],
  ['总务处', 5, '校长室'],
  ['语文组', 10],
  ['数学组', 13],
  ['英语组', 12],
  ['综合组', 9],
  ['教务处学籍室', 15, '教务处'],
  ['总务处维修班', 5, '总务处'],
]

const BUREAU_DEPARTMENTS = [
  ['办公室', '人事科', '计财科', '基础教育科', '职成教育科', '学前教育科', '督导室', '安全科', '体卫艺科'],
  ['教研室', '招生办', '电教中心', '审计科', '法规科', '党建办', '工会', '资助中心', '信访室'],
].flat()
/** How many departments have a picture. */
const WITH_PICTURE = 12

const DISTRICT_DEPARTMENTS: [string, number][] = [
  ['综合办', 1],
  ['教育股', 4],
  ['体育股', 9],
]

export function seedDepartments(): Department[] {
  const department = (
    id: number,
    unit_id: number,
    username: string,
    picture: number,
    pid = 0,
  ): Department => {
    const avatar = picture ? `/uploads/image/depart/depart${picture}.png` : ''
    return { id, pid, unit_id, fromid: `dep${id}`, username, header: '', headercode: '', avatar }
  }
  const idOf = (name?: string) => SCHOOL_DEPARTMENTS.findIndex(([other]) => other === name) + 1
  return [
    ...SCHOOL_DEPARTMENTS.map(([name, picture, above], at) =>
      department(at + 1, SCHOOL_ID, name, picture, idOf(above)),
    ),
    ...BUREAU_DEPARTMENTS.map((name, at) =>
      department(at + 51, BUREAU_ID, name, at < WITH_PICTURE ? at + 1 : 0),
    ),
    ...DISTRICT_DEPARTMENTS.map(([name, picture], at) => department(at + 81, DISTRICT_ID, name, picture)),
  ]
}

const MORAL_EDUCATION_OFFICE = 3

/** The code of a class. It must have 16 characters, or the scanner refuses it. */
export const classCode = (id: number) => `cls${1_010_000_000_000 + id}`

/** Grade, number and motto of each class. Its head teachers are added with the people. */
const CLASSES: [number, number, string][] = [
  [4, 1, '每天进步一点点'],
  [4, 2, '友爱互助'],
  [6, 1, '勤学善思'],
  [8, 1, '静水深流，厚积薄发'],
  [8, 2, '自律自信'],
  [9, 1, '脚踏实地'],
  [10, 1, '不负韶华'],
  [2, 1, '快乐起步'],
  [3, 1, '认真听，大胆说'],
  [5, 1, '书香伴我行'],
  [7, 1, '同心同行'],
]

export function schoolClass(
  id: number,
  year: string,
  grade_id: number,
  class_name: number,
  classmotto: string,
): SchoolClass {
  const grade = GRADES.find((entry) => entry.value === grade_id)!
  const name = `${grade.text}${class_name}班`
  return {
    id,
    fromid: classCode(id),
    school_id: SCHOOL_ID,
    grade_id,
    class_name,
    username: name,
    classname: name,
    stage: grade.stage,
    year,
    type: 1,
    status: 1,
    depart_id: MORAL_EDUCATION_OFFICE,
    header: 0,
    headercode: '',
    headers: [],
    headercodes: [],
    mastercode: '',
    masterid: 0,
    avatar: `/uploads/image/class/cls${id}.svg`,
    stunum: 0,
    classmotto,
    tmppwd: String(310000 + id * 37),
  }
}

export function seedClasses(year: string): SchoolClass[] {
  return CLASSES.map((entry, at) => schoolClass(11 + at, year, ...entry))
}

const stagename = ['幼儿园', '小学', '初中', '高中']
const grades = (stage: number, first: number, names: string[]) =>
  names.map((name, at) => ({ value: first + at, text: name, stage, stagename: stagename[stage] }))

export const GRADES = [
  ...grades(STAGES.kindergarten, 1, ['学前班']),
  ...grades(STAGES.primary, 2, ['一年级', '二年级', '三年级', '四年级', '五年级', '六年级']),
  ...grades(STAGES.junior, 8, ['七年级', '八年级', '九年级']),
  ...grades(STAGES.senior, 11, ['高一', '高二', '高三']),
]

const SCHOOL_GRADES = '2,3,4,5,6,7,8,9,10,11,12,13'

/** Textbook editions. */
export const VERSIONS = [
  { version_id: 1, version_name: '统编版', grade_ids: SCHOOL_GRADES, subject_ids: '1,4,11' },
  {
    version_id: 2,
    version_name: '青禾版',
    grade_ids: SCHOOL_GRADES,
    subject_ids: '2,3,5,6,7,8,9,10,12,13,14',
  },
]

const SUBJECT_NAMES = '语文,数学,英语,法治,音乐,美术,体育,信息科技,生物,地理,历史,物理,化学,科学'.split(',')
const subjects = (stage: number, names: string) =>
  names.split(',').map((text) => {
    const value = SUBJECT_NAMES.indexOf(text) + 1
    const { version_id } = VERSIONS.find(({ subject_ids }) => subject_ids.split(',').includes(String(value)))!
    return { value, text, stage, version_id }
  })

export const SUBJECTS = [
  ...subjects(STAGES.primary, '语文,数学,英语,法治,音乐,美术,体育,信息科技,科学'),
  ...subjects(STAGES.junior, '语文,数学,英语,法治,音乐,美术,体育,信息科技,生物,地理,历史,物理,化学'),
  ...subjects(STAGES.senior, '语文,数学,英语,体育,信息科技,生物,地理,历史,物理,化学'),
]

const DICTIONARY_GROUPS: Record<string, string[]> = {
  教育评价: ['督导评价', '教学评价'],
  学生请假类型: ['病假', '事假', '发热', '其他'],
  教职工请假类型: ['事假', '病假', '婚假', '产假', '丧假'],
  出差类型: ['会议', '培训', '教研活动', '带队比赛'],
  今日专题类型: ['今日诵读', '今日思考'],
  今日评论类型: ['今日评论'],
}

/** The dictionary. If an entry has a `dataalias`, that is shown to users. */
export const DICTIONARY = Object.entries(DICTIONARY_GROUPS)
  .flatMap(([datagroup, values]) => values.map((datavalue) => ({ datagroup, datavalue, dataalias: '' })))
  .map((entry, at) => ({ id: at + 1, ...entry }))

/** The id of a dictionary entry: `entryId('学生请假类型', '发热')`. */
export function entryId(group: string, value: string): number {
  const entry = DICTIONARY.find(({ datagroup, datavalue }) => datagroup === group && datavalue === value)
  if (!entry) throw new Error(`No "${value}" in "${group}"`)
  return entry.id
}

/** A type of article, in one of the menus of the school's news. */
export interface Datatype {
  id: number
  type: string
  menu_id: number
  typegroup: number
}

interface UnitSetting {
  school_id: number
  name: string
  data: number | string
  dataes: unknown[]
}

export function seedUnitSettings(): UnitSetting[] {
  const settings = { leavendable: 1, approver: 2, addapprover: 1 }
  return Object.entries(settings).map(([name, data]) => ({ school_id: SCHOOL_ID, name, data, dataes: [] }))
}

/** The maximum size of uploads, in megabytes. */
export const UPLOAD_LIMITS = { img_size: 50, audio_size: 50, video_size: 300, file_size: 300 }
