import {
  childrenOf,
  classesOf,
  Done,
  foundInMySchool,
  GRADES,
  mine,
  nextId,
  ofMySchool,
  pageOf,
  passes,
  refuse,
  removeRow,
  SUBJECTS,
  teachersOf,
  text,
  VERSIONS,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, School } from '../core/index.ts'
import { itemNamed } from '../evaluation/tables.ts'
import { requireStaff } from './checks.ts'
import type { Plan } from './tables.ts'
import { chaptersOf } from './textbooks.ts'

const pairs = (texts: string[]) => texts.map((text, index) => [text, index + 1])

const PLAN_TYPES = pairs(['章节', '单元', '月考', '期中', '期末', '专题'])
/** The categories of resources. */
export const KEYWORDS = pairs(['导案', '教案', '学案', '拓展', '试题'])
const CHAPTER = 1
const UNIT = 2

export const coursePlan: Family = {
  'GET /Course.Plan/index': (call) => {
    const { params, member, school } = call
    // The personal space sends `memcode`. Other lists may contain a teacher of the class.
    const author = params.memcode ? member.mem_id : params.memid
    const plans = visiblePlans(call).filter(({ mem_id }) => passes(author, mem_id))
    const rows = plans.filter((plan) => matches(plan, params)).sort((a, b) => b.update_time - a.update_time)
    return {
      rows: pageOf(rows, params).rows.map((plan) => planRow(school, plan)),
      total: rows.length,
      yearArr: [...new Set(plans.map(({ year }) => year))].sort().reverse(),
      typeArr: PLAN_TYPES,
      keywords: KEYWORDS,
      evaluate: itemNamed(school, member, '课堂教学')?.id ?? 0,
    }
  },

  'POST /Course.Plan/add': (call) => {
    const { params, member, school } = call
    requireStaff(member)
    if (params.act === 'getTitle') return titleChoices(params)
    const fields = { ...planFields(params), update_time: school.clock.now() }
    if (whole(params.id))
      return new Done('修改成功', planRow(school, Object.assign(ownPlan(call, params.id), fields)))
    const { school_id, mem_id } = member
    const plan = { ...fields, id: nextId(school), school_id, mem_id, status: 1, rate: 0 }
    school.office.plans.unshift(plan)
    return new Done('添加成功', planRow(school, plan))
  },

  'POST /Course.Plan/updateExt': (call) => {
    const plan = ownPlan(call, call.params.id)
    plan.status = Number(whole(call.params.status) === 1)
    return new Done('修改成功', plan.id)
  },

  'POST /Course.Plan/delete': (call) => {
    const { office } = call.school
    const plan = ownPlan(call, call.params.ids)
    if (office.resources.some(({ plan_id }) => plan_id === plan.id)) refuse('请先撤销该章节下的资源')
    removeRow(office.plans, plan)
    return new Done('撤回成功', plan.id)
  },

  'GET /Unit.SchoolClass/getClassAndTeach': ({ params, member, school }) => {
    const child = childrenOf(school, member).find(({ uniquecode }) => uniquecode === params.memcode)
    const classes = classesOf(school, child ?? refuse('只能查看自己孩子的班级'))
    return {
      rows: classes.map(({ id, classname, year, grade_id }) => ({
        id,
        classname,
        year,
        grade_id,
        teaches: subjectTeachers(school, id),
      })),
    }
  },
}

/** The caller's own chapters, and those that others have made visible. */
export function visiblePlans({ member, school }: Call): Plan[] {
  return ofMySchool(school.office.plans, member).filter(
    ({ mem_id, status }) => status || mem_id === member.mem_id,
  )
}

export function ownPlan({ member, school }: Call, id: unknown): Plan {
  return mine(
    foundInMySchool(school.office.plans, id, member, '章节不存在'),
    'mem_id',
    member,
    '只能操作自己的章节',
  )
}

function planRow(school: School, plan: Plan) {
  return {
    ...plan,
    resourceid: school.evaluation.evidence.find(({ plan_id }) => plan_id === plan.id)?.id ?? 0,
  }
}

function matches(plan: Plan, params: Fields): boolean {
  return (
    passes(params.status, plan.status) &&
    passes(params.year, plan.year) &&
    passes(params.type, plan.type) &&
    passes(params.gradeid, plan.grade_id) &&
    passes(params.subjectid, plan.subject_id) &&
    plan.plan_name.includes(text(params.title))
  )
}

export function gradeAndSubject(params: Fields) {
  return {
    grade_id: GRADES.find(({ value }) => value === whole(params.grade_id))?.value ?? refuse('年级不能为空'),
    subject_id:
      SUBJECTS.find(({ value }) => value === whole(params.subject_id))?.value ?? refuse('学科不能为空'),
  }
}

const textbookOf = (params: Fields) => ({
  ...gradeAndSubject(params),
  semester: Number(whole(params.semester) === 1),
})

/** The lessons of a textbook or, for a unit plan, its units. */
function titleChoices(params: Fields) {
  const chapters = chaptersOf(textbookOf(params))
  if (whole(params.type) !== UNIT) return chapters
  return chapters.filter(({ module_id }, index) => module_id !== chapters[index - 1]?.module_id)
}

export function planFields(params: Fields) {
  const book = textbookOf(params)
  const type = whole(params.type)
  const year = text(params.year)
  if (!/^\d{4}-\d{4}$/.test(year)) refuse('学年格式2022-2023')
  if (type < 1 || type > PLAN_TYPES.length) refuse('类型不存在')
  const version =
    VERSIONS.find(({ version_id }) => version_id === whole(params.version_id)) ?? refuse('版本不能为空')
  const title_id = type <= UNIT ? whole(params.title_id) : 0
  const chapter = chaptersOf(book).find(
    (one) => (type === CHAPTER ? one.title_id : one.module_id) === title_id,
  )
  if (title_id && !chapter) refuse('章节不属于该教材')
  const titlename = text(params.titlename).trim()
  const heading = (type === CHAPTER ? chapter?.title_name : chapter?.module_name) ?? ''
  return {
    ...book,
    type,
    year,
    version_id: version.version_id,
    title_id,
    titlename,
    plan_name: planName(heading, titlename),
  }
}

/** A chapter's name. The typed title is used alone if it contains a blank or the chapter's own title. */
function planName(heading: string, typed: string): string {
  if (!heading && !typed) refuse('章节或标题为空')
  return typed.includes(' ') || typed.includes(heading) ? typed : `${heading} ${typed}`.trim()
}

function subjectTeachers(school: School, classId: number) {
  return teachersOf(school, classId).flatMap(({ mem_id, name, classes }) => {
    const { role, note } = classes.find(({ class_id }) => class_id === classId) ?? {}
    const subject = SUBJECTS.find(({ text }) => text === note)
    return subject
      ? { memid: mem_id, username: name, role, subject_id: subject.value, subject_name: note }
      : []
  })
}
