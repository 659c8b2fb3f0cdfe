import { BUREAU_ID, DISTRICT_ID, entryId } from '../core/index.ts'
import type { Evidence } from './evidence.ts'

/** What a bureau evaluates; `pid` names the project that a sub-project belongs to. */
interface Evaluation {
  id: number
  pid: number
  /** The bureau that evaluates. */
  school_id: number
  name: string
  /** Dictionary id of the kind. */
  type: number
  scores: number
  icon: string
  color: string
}

const SUPERVISION = entryId('教育评价', '督导评价')
const TEACHING = entryId('教育评价', '教学评价')

/** A project's name, and its sub-projects where it has some. */
type Plan = [name: string, subs?: string[]]

const CITY_SUPERVISION: Plan[] = [
  ...['党建工作', '法治建设', '德育工作', '安全管理', '后勤管理', '干部队伍', '家校共育'].map(
    (name): Plan => [name],
  ),
  ['体育健康'],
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

export interface EvaluationTables {
  projects: Evaluation[]
  evidence: Evidence[]
}

export function seedEvaluation(): EvaluationTables {
  const all: Evaluation[] = []
  const add = (school_id: number, type: number, name: string, pid = 0) => {
    // A glyph that the bureau picked itself; most leave that to the app.
    const icon = name === '艺术课程' ? 'bureau icon-art' : ''
    const evaluation = { id: 701 + all.length, pid, school_id, name, type, scores: 100, icon, color: '' }
    all.push(evaluation)
    return evaluation.id
  }
  const plan = (school_id: number, type: number, projects: Plan[]) => {
    for (const [name, subs = []] of projects) {
      const pid = add(school_id, type, name)
      for (const sub of subs) add(school_id, type, sub, pid)
    }
  }
  plan(BUREAU_ID, SUPERVISION, CITY_SUPERVISION)
  plan(BUREAU_ID, TEACHING, CITY_TEACHING)
  plan(DISTRICT_ID, SUPERVISION, DISTRICT_SUPERVISION)
  plan(DISTRICT_ID, TEACHING, DISTRICT_TEACHING)
  return { projects: all, evidence: [] }
}
