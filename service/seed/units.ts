// The bureaus, schools, departments and classes of the demo, and the word lists that all of them share.

export interface Unit {
  id: number
  uniquecode: string
  name: string
  logo: string
  /** JSON text of a list of {url}: the pictures on top of the home page. */
  background: string
  address: string
  tel: string
  /** Comma list of school stages. */
  stage: string
  /** The bureau above; 0 for none. */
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
  headercode: string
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
    { ...unit(BUREAU_ID, 'edu1', '青禾市教育体育局', '', 0), level: 1, pid: 0 },
    { ...unit(DISTRICT_ID, 'edu2', '临溪区教育体育局', '', BUREAU_ID), level: 2, pid: BUREAU_ID },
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
    unit(106, 'sch106', 'A&B#1', `${primary}`, BUREAU_ID),
  ]
}

/** Name, number of its picture and, for a part of a larger department, that department's name. */
const SCHOOL_DEPARTMENTS: [string, number, string?][] = [
  ['校长室', 1],
  ['教务处', 4],
  ['德育处', 17],
  ['总务处', 5],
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
/** The rest never got a picture. */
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

/** Grade, class number, motto. The heads are filled in with the people. */
const CLASSES: [number, number, string][] = [
  [4, 1, '每天进步一点点'],
  [4, 2, '友爱互助'],
  [6, 1, '勤学善思'],
  [8, 1, '静水深流，厚积薄发'],
  [8, 2, '自律自信'],
  [9, 1, '脚踏实地'],
  [10, 1, '不负韶华'],
]

export function seedClasses(): SchoolClass[] {
  return CLASSES.map(([grade_id, class_name, classmotto], at) => {
    const id = 11 + at
    const grade = GRADES.find((entry) => entry.value === grade_id)
    return {
      id,
      fromid: `cls${id}`,
      school_id: SCHOOL_ID,
      grade_id,
      class_name,
      username: `${grade?.text}${class_name}班`,
      headercode: '',
      mastercode: '',
      masterid: 0,
      avatar: `/uploads/image/class/cls${id}.svg`,
      stunum: 0,
      classmotto,
      tmppwd: String(310000 + id * 37),
    }
  })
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

const SUBJECT_NAMES = '语文,数学,英语,法治,音乐,美术,体育,信息科技,生物,地理,历史,物理,化学,科学'.split(',')
const subjects = (stage: number, names: string) =>
  names.split(',').map((text) => ({ value: SUBJECT_NAMES.indexOf(text) + 1, text, stage }))

export const SUBJECTS = [
  ...subjects(STAGES.primary, '语文,数学,英语,法治,音乐,美术,体育,信息科技,科学'),
  ...subjects(STAGES.junior, '语文,数学,英语,法治,音乐,美术,体育,信息科技,生物,地理,历史,物理,化学'),
  ...subjects(STAGES.senior, '语文,数学,英语,体育,信息科技,生物,地理,历史,物理,化学'),
]

/** Textbook editions. */
export const VERSIONS = [
  { version_id: 1, version_name: '统编版', grade_ids: '2,3,4,5,6,7,8,9,10', subject_ids: '1,4,11' },
  { version_id: 2, version_name: '青禾版', grade_ids: '2,3,4,5,6,7,8,9,10', subject_ids: '2,3,9,10,12,13' },
]

export const DICTIONARY = [
  { id: 1, datagroup: '教育评价', datavalue: '督导评价', dataalias: 'supervision' },
  { id: 2, datagroup: '教育评价', datavalue: '教学评价', dataalias: 'teaching' },
]

/** The largest uploads, in megabytes. */
export const UPLOAD_LIMITS = { img_size: 50, audio_size: 50, video_size: 300, file_size: 300 }
