/** The projects of an evaluation, with their icons and the pages that they open. */
import { go } from '@/lib/uniapi'
import { empty, parse, toText } from '@/lib/utils'
import type { Loose, Open } from '@/store'
import { rowsIn } from '../stored'

/** The kinds of evaluation, in the order of their sections. */
export const EVALUATION_KINDS = ['督导评价', '教学评价'] as const
export type EvaluationKind = (typeof EVALUATION_KINDS)[number]

/** Something that a bureau evaluates. It may be divided into sub-projects. */
export interface EvaluationProject {
  id: Loose
  name: string
  /** The dictionary id of its kind. */
  type: Loose
  /** CSS classes, of which the last one names the icon. */
  icon?: string
  color?: string
  /** The maximum score, if this is an item. */
  scores?: Loose
  /** Its sub-projects or items, as an array or as JSON. */
  sub?: unknown
}

type Glyph = [name: string, icon: string, color: string]

const iconList: Glyph[] = [
  ['党建工作', 'icon-danghui', '#FF5733'],
  ['团队工作', 'icon-team', '#FF5733'],
  ['法治建设', 'icon-rule', '#00BAAD'],
  ['德育工作', 'icon-moral', '#2A82E4'],
  ['学生权益', 'icon-student', '#9773FF'],
  ['安全管理', 'icon-security', '#9773FF'],
  ['后勤管理', 'icon-logistics', '#FF7437'],
  ['干部队伍', 'icon-cadre', '#E33C64'],
  ['教学管理', 'icon-teach', '#0096D6'],
  ['家校共育', 'icon-home', '#E33C64'],
  ['图书管理', 'icon-book', '#FF8D1A'],
  ['实验管理', 'icon-experiment', '#2A82E4'],
  ['电教管理', 'icon-dianjiao', '#00BAAD'],
  ['艺术课程', 'icon-art', '#AC33C1'],
  ['体育健康', 'icon-sports', '#2A82E4'],
  ['教学质量', 'icon-quality', '#E33C64'],
  ['心理健康', 'icon-psychology', '#FF5733'],
  ['学生社团', 'icon-club', '#00BAAD'],
  ['政策落实', 'icon-policy', '#AC33C1'],
  ['考务会务', 'icon-exam', '#2A82E4'],
]

export const typeArr = ['全部', '学前', '小学', '初中', '高中', '大学', '其他'].map((text, position) => ({
  value: position - 1,
  text,
}))
export const ALL_STAGES = -1

/** The dictionary id of an evaluation kind; 0 if the school doesn't have it. */
export function evaluateType(dictionary: unknown, kind: string): Loose {
  const entries = parse<unknown>(dictionary, [])
  if (!Array.isArray(entries)) return 0
  const found: Open | undefined = entries.find(
    (entry?: Open) => entry?.datagroup === '教育评价' && entry.datavalue === kind,
  )
  return (found?.id as Loose) || 0
}

const lastWord = (text = '') => text.trim().split(/\s+/).pop()

function withGlyph(project: EvaluationProject, position: number): EvaluationProject {
  const dressed = { ...project }
  if (empty(project.icon)) {
    const own = iconList.find(([name]) => name === project.name)
    ;[, dressed.icon, dressed.color] = own ?? iconList[position % iconList.length]
  }
  if (empty(dressed.color)) dressed.color = iconList.find(([, icon]) => icon === lastWord(dressed.icon))?.[2]
  return dressed
}

/** The projects of one kind. Those without an icon or a colour get one. */
export function projectsOf(rows: EvaluationProject[], type: Loose): EvaluationProject[] {
  return rowsIn(rows)
    .filter((row) => String(row.type) === String(type))
    .map(withGlyph)
}

const PAGES: Record<EvaluationKind, string> = {
  督导评价: '/pages_work/supervision/index',
  教学评价: '/pages_work/teaching/index',
}

/** The address of a page, and the items that are sent to it once it is open. */
interface Opening {
  url: string
  query: Record<string, string>
  subEvaluate?: Open[]
}

function subItems({ sub }: EvaluationProject): Open[] {
  const items = empty(sub) ? [] : parse<unknown>(sub, [])
  return Array.isArray(items) ? items : []
}

/** Opens the member's own work on a project of the superior bureau. */
export function ownWork(kind: EvaluationKind, project: EvaluationProject): Opening {
  const [id, title] = [toText(project.id), toText(project.name)]
  const subEvaluate = subItems(project)
  if (subEvaluate.length) return { url: PAGES[kind], query: { pid: id, title }, subEvaluate }
  const url = kind === '教学评价' ? '/pages_work/teaching/itemlist' : PAGES[kind]
  return { url, query: { evaluate: id, title } }
}

/** Opens a school's work on a project of the member's bureau. */
export function schoolWork(kind: EvaluationKind, project: EvaluationProject, school: Open): Opening {
  const query = {
    title: toText(project.name),
    evaluate: toText(project.id),
    schoolname: toText(school.name),
    school_id: toText(school.id),
  }
  return { url: PAGES[kind], query, subEvaluate: subItems(project) }
}

/** Opens a project from the grid. Only schools have a simple list for teaching projects without sub-projects. */
export function gridWork(kind: EvaluationKind, project: EvaluationProject, port?: string): Opening {
  if (kind === '督导评价' || port === 'school') return ownWork(kind, project)
  return {
    url: PAGES[kind],
    query: { pid: toText(project.id), title: project.name },
    subEvaluate: subItems(project),
  }
}

export function openProject({ url, query, subEvaluate }: Opening): void {
  go({
    url,
    query,
    success: ({ eventChannel }) => subEvaluate && eventChannel.emit('subEvaluate', subEvaluate),
  })
}
