import type glyphs from '@/kit/icons/iconfont.json'
import { listIn } from '@/common/stored'
import { empty, toText } from '@/lib/utils'
import type { User } from '@/store'

type Icon = keyof typeof glyphs

/** A module that the workbench can open. */
export interface WorkbenchItem {
  icon: Icon
  name: string
  color: string
  /** The page's route; empty if the module doesn't exist yet. */
  path: string
  /** The roles that can use the module, as a comma list; by default only teachers. */
  role?: string
  /** Whether it is visible by default. The user can hide it. */
  show: boolean
  /** Whether the user has to be signed in. */
  login: boolean
  /** In the catalogue, whether the module exists. After `offeredTo`, whether it is offered to the member. */
  has: boolean
  /** Whether it is missing in the public edition. */
  hasable?: boolean
  /** For teachers, a permission that decides on its own. */
  node?: string
  /** Shown as a toast, rather than opening a page. */
  msg?: string
}

export interface WorkbenchSection {
  title: string
  /** Whether the user is choosing which tiles are visible. */
  edit: boolean
  /** Like `edit`, prevents tiles from being opened. */
  move: boolean
  /** Whether any module is offered. */
  has: boolean
  functionList: WorkbenchItem[]
}

type Look = [name: string, icon: Icon, color: string, path: string]

function item([name, icon, color, path]: Look, rules: Partial<WorkbenchItem> = {}): WorkbenchItem {
  return { icon, name, color, path, show: true, login: true, has: true, ...rules }
}

export function section(title: string, functionList: WorkbenchItem[]): WorkbenchSection {
  return { title, edit: false, move: false, has: false, functionList }
}

const FAMILY = { role: 'teach,parent' }
const PUPILS = { role: 'teach,stu' }
const VISITORS = { ...FAMILY, login: false }
const RETIRED = { has: false }
const PLANNED = { has: false, hasable: true }

export const workbenchCatalogue: readonly WorkbenchSection[] = [
  section('办公管理', [
    item(['工作日志', 'icon-journal', '#36B336', '/pages_teach/job/job'], { node: 'job' }),
    item(['班校通知', 'icon-notice', '#FF7437', '/pages_teach/classnotice/index']),
    item(['任务分配', 'icon-task', '#FB9323', '/pages_teach/task/index']),
    item(['班级管理', 'icon-class', '#4CAE62', '/pages_teach/classes/index'], FAMILY),
    item(['校务清单', 'icon-qingdan', '#33B8B7', '/pages_teach/tasklist/tasklist'], { hasable: true }),
    item(['公务清单', 'icon-office', '#9773FF', ''], PLANNED),
    item(['毕业档案', 'icon-dangan', '#366FFF', ''], PLANNED),
    item(['学生信息', 'icon-xuesheng', '#8880FE', ''], PLANNED),
    item(['报修服务', 'icon-baoxiu', '#FB9323', '/pages_work/repair/repair'], PUPILS),
    item(['来访登记', 'icon-visitor', '#0077FF', '/pages_work/visitor/index'], VISITORS),
    item(['家校信箱', 'icon-xinxiang', '#41CD7B', '/pages_work/mailbox/mailbox'], FAMILY),
    item(['薪资查询', 'icon-salary', '#FFAC16', '/pages_work/salary/salary']),
    item(['报名服务', 'icon-enroll', '#FA5252', '/pages_tool/enroll/enroll']),
    item(['督导评价', 'icon-dudao', '#46B946', '/pages_work/supervision/projectList'], RETIRED),
    item(['签到打卡', 'icon-daka', '#209aff', '/pages_work/clock/index']),
    item(['用章审批', 'icon-seal', '#1BD1BC', ''], PLANNED),
    item(['报销审批', 'icon-baoxiao', '#6A7BFC', ''], PLANNED),
    item(['采购审批', 'icon-procure', '#FF6113', ''], PLANNED),
  ]),
  section('教学教研', [
    item(['今日课堂', 'icon-preview', '#FFBC34', '/pages_teach/plan/index']),
    item(['专题训练', 'icon-practice', '#5DD69D', '/pages_teach/today/index']),
    item(['课程安排', 'icon-kechengbiao', '#5DD69D', '/pages_study/timetable/timetable']),
    item(['本校资源', 'icon-kenei', '#FF5733', '/pages_study/incourse/incourse'], FAMILY),
    item(['共享资源', 'icon-kewai', '#B27CFD', '/pages_study/outclass/outclass'], FAMILY),
    item(['个人空间', 'icon-space', '#ff7437', '/pages_study/space/space'], FAMILY),
    item(['优质课堂', 'icon-classroom', '#1890ff', '/pages_study/goodclass/goodclass'], FAMILY),
    item(['推荐试卷', 'icon-paper', '#fa5252', '/pages_study/testpaper/testpaper'], FAMILY),
    item(['错题分析', 'icon-question', '#fb9323', '/pages_study/question/question'], {
      ...FAMILY,
      ...RETIRED,
    }),
    item(['教学评价', 'icon-jiaoxue', '#FF8D1A', '/pages_work/teaching/projectList'], RETIRED),
    item(['成绩查询', 'icon-chengji', '#FF5733', '/pages_work/score/score'], FAMILY),
  ]),
]

/** The section of a bureau's offices. */
export const bureauOffice: readonly WorkbenchItem[] = [
  ...['工作日志', '任务分配', '报修服务', '来访登记'].map((name) =>
    workbenchCatalogue[0].functionList.find((entry) => entry.name === name)!,
  ),
  item(['签到打卡', 'icon-daka', '#46B946', '/pages_work/clock/index']),
]

/** The member for whom the sections are created. `hasable` means that the edition has all modules. */
export type Viewer = Pick<User, 'role' | 'nodes' | 'userInfo'> & { hasable: boolean }

function isOffered(entry: WorkbenchItem, { role = '', userInfo, hasable }: Viewer): boolean {
  if (!entry.has || !entry.path) return false
  if (entry.hasable && !hasable) return false
  if (entry.login && empty(userInfo)) return false
  return (entry.role ?? 'teach').split(',').includes(role)
}

/** The member's permissions. They only matter for teachers, and only if there are any. */
function permissionsOf({ role, nodes }: Viewer): string[] {
  return role === 'teach' ? listIn(nodes).map(toText) : []
}

/** Returns a copy of the catalogue, in which `has` says whether a module is offered to the member. */
export function offeredTo(viewer: Viewer): WorkbenchSection[] {
  const permissions = permissionsOf(viewer)
  const mayUse = (entry: WorkbenchItem) =>
    entry.node && permissions.length
      ? permissions.some((permission) => permission.includes(`${entry.node}/add`))
      : isOffered(entry, viewer)
  return workbenchCatalogue.map((listed) => {
    const functionList = listed.functionList.map((entry) => ({ ...entry, has: mayUse(entry) }))
    return { ...listed, functionList, has: functionList.some(({ has }) => has) }
  })
}
