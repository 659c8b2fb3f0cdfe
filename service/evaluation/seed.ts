/*
 * Builds the starting projects, evidence and rules of the evaluation. The projects come first,
 * because evidence and rules refer to them by ids that are looked up by name. Evidence is gathered
 * from several lists of filings, dated backwards from the school's clock, and sorted at the end.
 * It also copies from lessons and homework, so those tables must be filled before this runs.
 */
import {
  BUREAU_ID,
  DAY,
  DISTRICT_ID,
  entryId,
  HOUR,
  MINUTE,
  named,
  nextId,
  SAMPLES,
  SCHOOL_ID,
  staffOf,
  startOfDay,
  termAt,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { paragraphs } from '../office/seed/html.ts'
import { DISTRICT_BUREAU, DISTRICT_SCHOOLS, OWN_SCHOOL, SELF_CHECKED, selfCheck } from './evidence-seed.ts'
import type { Filing } from './evidence-seed.ts'
import type { Evaluation, EvaluationTables, Evidence, Writing } from './tables.ts'
import { blankEvidence, fromLesson, fromTask } from './take-over.ts'

const SUPERVISION = entryId('教育评价', '督导评价')
const TEACHING = entryId('教育评价', '教学评价')

/** A project's name, and the names of its sub-projects, if any. */
type Plan = [name: string, subs?: string[]]

const CITY_SUPERVISION: Plan[] = [
  ...['党建工作', '法治建设', '德育工作', '安全管理', '后勤管理', '干部队伍', '家校共育'].map(
    (name): Plan => [name],
  ),
  ['体育健康', ['体质监测', '阳光体育']],
  ['校园文化'],
]
const CITY_TEACHING: Plan[] = [
  ['教学管理', ['备课与教研', '课堂教学', '作业管理']],
  ['教学质量'],
  ['实验管理'],
  ['艺术课程', ['音乐', '美术']],
  ['心理健康'],
]
const DISTRICT_SUPERVISION: Plan[] = [['安全管理'], ['德育工作'], ['政策落实']]
const DISTRICT_TEACHING: Plan[] = [['教学管理', ['课堂教学', '作业管理']], ['图书管理'], ['学生社团']]

/** Items with their maximum scores, by the name of the project or sub-project. */
const ITEMS: Record<string, Record<string, number> | undefined> = {
  备课与教研: { 备课: 40, 教研活动: 30, 听课评课: 30 },
  课堂教学: { 课堂教学: 60, 公开课: 40 },
  作业管理: { 作业: 60, 学情分析: 40 },
}

function seedProjects(): Evaluation[] {
  const all: Evaluation[] = []
  // Returns the new id so that the caller can use it as the `pid` of the next level.
  const add = (school_id: number, type: number, name: string, more: Partial<Evaluation> = {}) => {
    // One project has an icon chosen by the bureau. For the others, the app chooses.
    const icon = name === '艺术课程' ? 'bureau icon-art' : ''
    // Ids follow the order of the calls from 701 on. Inserting a project in the middle of a plan
    // shifts the ids of those after it.
    const id = 701 + all.length
    // `more` is spread last, so it can replace the defaults for `pid`, `scores` and `isItem`.
    all.push({ id, pid: 0, school_id, name, type, scores: 100, icon, color: '', isItem: false, ...more })
    return id
  }
  // Each parent is added before its children, because they need its id. Items are looked up by the
  // sub-project's name, and a name without an entry in ITEMS simply gets none.
  const plan = (school_id: number, type: number, projects: Plan[]) => {
    for (const [name, subs = []] of projects) {
      const project = add(school_id, type, name)
      for (const sub of subs) {
        const pid = add(school_id, type, sub, { pid: project })
        for (const [item, scores] of Object.entries(ITEMS[sub] ?? {}))
          add(school_id, type, item, { pid, scores, isItem: true })
      }
    }
  }
  // The supervision plan of the city takes ids 701 to 711, so its teaching plan starts at 712.
  plan(BUREAU_ID, SUPERVISION, CITY_SUPERVISION)
  plan(BUREAU_ID, TEACHING, CITY_TEACHING)
  plan(DISTRICT_ID, SUPERVISION, DISTRICT_SUPERVISION)
  plan(DISTRICT_ID, TEACHING, DISTRICT_TEACHING)
  return all
}

/**
 * The first column must match a project's name in the city's plans exactly, because the id is
 * looked up by it later.
 */
const RULES: [project: string, title: string, content: string][] = [
  [
    '安全管理',
    '校园安全工作评估细则',
    paragraphs('一、每月自查一次，隐患登记到人（60分）。', '二、每学期疏散演练不少于两次（40分）。'),
  ],
  [
    '德育工作',
    '德育工作督导评估细则',
    paragraphs('一、每学期有计划、有总结（20分）。', '二、主题活动每月不少于一次，附照片和记录（80分）。'),
  ],
  ['备课', '教案检查要求', paragraphs('提前一周备课，目标、过程、作业和反思齐全。')],
  ['实验管理', '实验教学评估标准', paragraphs('课程标准要求的实验全部开出，记录和器材登记完整。')],
  ['心理健康', '心理健康教育工作要求', paragraphs('辅导室定时开放，谈话记录保密，需要转介的及时联系家长。')],
  ['备课与教研', '教学常规检查办法', paragraphs('每学期检查两次，线上查阅与到校抽查相结合。')],
]

/**
 * Needs at least two lesson plans, and a homework task of this school year that the teacher sent
 * and that has submissions. With fewer, the lookups below have nothing to work on.
 */
function takenOver(school: School): [project: string, author: string, fields: Partial<Evidence>][] {
  const { plans, resources } = school.office
  const lesson = (index: number) =>
    fromLesson(
      plans[index],
      resources.filter(({ plan_id }) => plan_id === plans[index].id),
    )
  const teacher = named(school, 'teacher').uniquecode
  // A task without any submission is left out, so the evidence has work to count.
  const handedIn = school.homework.tasks.filter(
    ({ id, sender }) =>
      sender === teacher && school.homework.submissions.some(({ homeworkid }) => homeworkid === id),
  )
  const { year } = termAt(school.clock.now())
  // Takes the last such task in the table's order and asserts that there is one.
  const task = handedIn.findLast((one) => one.year === year)!
  return [
    ['课堂教学', 'teacher', lesson(0)],
    ['课堂教学', 'colleague', lesson(1)],
    ['作业', 'teacher', fromTask(school, task)],
  ]
}

type Filed = readonly [project: string, author: Member, fields: Partial<Evidence>]

/**
 * Within one call of `file`, position 0 is dated yesterday at 14:00, position 1 three days ago at
 * 14:17, position 2 five days ago at 14:34. The remainder keeps the extra minutes below 180, so
 * the times stay before 17:00. Fields of a filing come last and can replace the current term. For
 * the name 课堂教学 in the city's plans, `idOf` returns item 718 and not sub-project 717.
 */
export function seedEvaluation(school: School): EvaluationTables {
  const now = school.clock.now()
  const projects = seedProjects()
  // If a sub-project and an item have the same name, the item comes later.
  const idOf = (wanted: string, bureau = BUREAU_ID) =>
    projects.findLast(({ school_id, name }) => school_id === bureau && name === wanted)!.id
  /** Creates records, one for every other afternoon, going back in time. */
  const file = (filed: Filed[], bureau = BUREAU_ID): Evidence[] =>
    filed.map(([project, author, fields], at) => ({
      ...blankEvidence(school, author, idOf(project, bureau)),
      ...termAt(now),
      create_time: startOfDay(now) - (1 + at * 2) * DAY + 14 * HOUR + ((at * 17) % 180) * MINUTE,
      ...fields,
    }))
  const headOf = (unit: number) => staffOf(school, unit)[0]
  const typedBy =
    (author: Member) =>
    ([project, title, line]: Filing): Filed => [project, author, { title, content: paragraphs(line) }]

  // The records taken over come first and so get the most recent dates. Authors are still account
  // names here and are turned into members in the last step.
  const own = [
    ...takenOver(school),
    ...OWN_SCHOOL.map(
      ([project, author, title, content, more]) => [project, author, { title, content, ...more }] as const,
    ),
  ].map(([project, author, fields]): Filed => [project, named(school, author), fields])
  // The other schools under the city's bureau, without the demo's own.
  const neighbours = school.schools.filter(({ id, bureau }) => id !== SCHOOL_ID && bureau === BUREAU_ID)
  // Each call of `file` starts again from yesterday, so the parts overlap in time. Without the
  // sort at the end the table would not run from newest to oldest.
  const evidence = [
    ...file(own),
    ...neighbours.flatMap(({ id }) =>
      file(SELF_CHECKED.map((project, at): Filed => [project, headOf(id), selfCheck(project, id + at)])),
    ),
    ...file(DISTRICT_BUREAU.map(typedBy(named(school, 'bureau2')))),
    ...Object.entries(DISTRICT_SCHOOLS).flatMap(([id, filings]) =>
      file(filings.map(typedBy(headOf(Number(id)))), DISTRICT_ID),
    ),
  ].sort((a, b) => b.create_time - a.create_time)
  const { school_id, mem_id } = named(school, 'bureau')
  // The rules need no sort: the first is 30 days old, the sixth 35. Only the first, with an age of
  // 0, has an attachment.
  const rules = RULES.map(([project, title, content], age): Writing => ({
    ...{ id: nextId(school), school_id, mem_id, evaluate: idOf(project), title, content },
    attach: age ? '' : `${SAMPLES.office},评分表.docx`,
    create_time: startOfDay(now) - (30 + age) * DAY + 10 * HOUR,
  }))
  return { projects, evidence, rules }
}
