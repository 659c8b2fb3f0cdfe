import type { Choice } from '@/common/choices'
import { sameId } from '@/common/list'
import type { Linked } from '@/common/notices'
import { minuteText } from '@/common/times'
import type { Paged } from '@/lib/http'
import { serviceClock } from '@/lib/service-clock'
import { split } from '@/lib/text'
import { date, getMonth, getWeek, strtotime } from '@/lib/time'
import { empty, toText } from '@/lib/utils'
import type { Loose, Open } from '@/store'
import {
  COLLECTIVE,
  countWorks,
  DAY,
  FINISHED,
  getDelay,
  getNum,
  getstuNum,
  hasTask,
  holds,
  isGraded,
  isUpcoming,
  isWaiting,
  MINUTE,
  talliesOf,
  timeOf,
  WORK,
  type Tally,
  type Task,
  type TaskClass,
} from './record'

export type TaskList = Paged<Task> & Linked & { yearArr?: string[]; evaluate?: Loose }

/** The value chosen in each filter; 0 for none. */
export type Filters = Record<'subject' | 'datetime' | 'type' | 'classroom', number>

export const noFilters = (): Filters => ({ subject: 0, datetime: 0, type: 0, classroom: 0 })

export const TEACHER_TABS = [
  { value: 0, name: '未发布', status: 0, menu: ['编辑', '撤回'] },
  { value: 1, name: '已发布', status: 0, menu: ['编辑', '撤回', '完成'] },
  { value: 2, name: '已完成', status: 1, menu: ['删除', '重置'] },
]

export const STUDENT_TABS = [
  { value: 0, name: '未提交', status: '1,3,4' },
  { value: 1, name: '已提交', status: '1,3' },
  { value: 2, name: '已完成', status: '4' },
]

export const TYPES = [
  { value: 1, text: '普通任务' },
  { value: 2, text: '集体任务' },
]

const since = (expression: string) => (now: number) => [strtotime(expression, now, true), now]

export const DATES = [
  { value: 1, text: '今日', days: since('0 day') },
  { value: 2, text: '昨日', days: since('-1 day') },
  { value: 3, text: '近三天', days: since('-2 day') },
  { value: 4, text: '本周', days: (now: number) => getWeek(now, '') },
  { value: 5, text: '本月', days: (now: number) => getMonth(now, '') },
  { value: 6, text: '三个月', days: since('-3 month') },
]

export function timeBounds(isTeacher: boolean, tab: number, datetime: number) {
  const now = serviceClock.now()
  const days = DATES.find(({ value }) => value === datetime)?.days(now)
  if (days)
    return { start_time_start: date('yy-mm-dd', days[0]), start_time_end: date('yy-mm-dd', days.at(-1)) }
  if (isTeacher && tab === 0) return { start_time_start: minuteText(now) }
  return tab === (isTeacher ? 1 : 0) ? { start_time_end: minuteText(now) } : {}
}

export function classFields(classes: TaskClass[], chosen: number) {
  const asked = chosen ? classes.filter(({ id }) => sameId(id, chosen)) : classes
  if (!asked.length) return {}
  return { classid: asked.map(({ id }) => id).join(), gradeid: asked.map(({ grade_id }) => grade_id).join() }
}

/** What is deleted together with a task. For a whole grade, the row only includes the teacher's own classes. */
export function deletionLoss(row: Task): string {
  const hasOthers = row.type === COLLECTIVE && !isUpcoming(row)
  const { works } = countWorks(talliesOf(row))
  if (works) return `${hasOthers ? '至少' : ''}${works}名学生的作业将一并删除，无法恢复`
  return hasOthers ? '其他班级的作业也会一并删除，无法恢复' : ''
}

export function withCounts(row: Task, classes: TaskClass[], classid?: Loose): Task {
  const stunum = getstuNum(row, classes, classid)
  return { ...row, stunum, getNum: getNum(talliesOf(row), stunum, classid) }
}

/** The percentage of students who have submitted. */
export function getRate({ stunum, getNum: counts }: Task): number {
  return counts && stunum ? Math.min(100, Math.trunc(((counts[0] + counts[2]) * 100) / stunum)) : 0
}

export const NO_TIME_LEFT = '0分钟'

export function getTime(time: unknown): string {
  const minutes = Math.max(0, Math.floor((timeOf(time) - serviceClock.now()) / MINUTE))
  if (minutes < 60) return `${minutes}分钟`
  const [days, rest] = [Math.floor(minutes / 1440), minutes % 1440]
  return `${days ? `${days}天` : ''}${Math.floor(rest / 60)}时${rest % 60}分`
}

export type State = { text: string; background: string; color?: string }

export const DONE: State = { text: '已完成', background: '#43CF7C' }
export const CLOSED: State = { text: '已截止', background: '#e5e5e5', color: '#808080' }
const [BLUE, RED] = ['#5784f7', '#ff5733']

/** The button for students on a task's row. */
export function getState(row: Task): State | undefined {
  const [own = {}] = talliesOf(row)
  const { status = WORK.opened } = own
  const overdue = serviceClock.now() - timeOf(row.endtime)
  const takesLateWork = overdue > 0 && overdue < DAY && row.delay === 1
  if (status === WORK.returned) return { text: '去订正', background: '#7948ea' }
  if (status === WORK.corrected) return { text: '已订正', background: '#ff8d1a' }
  if (status === WORK.submitted)
    return takesLateWork && getDelay(own, row.endtime)
      ? { text: '已补交', background: RED }
      : { text: '已提交', background: BLUE }
  if (status !== WORK.opened) return undefined
  if (overdue > 0) return takesLateWork ? { text: '去补交', background: RED } : CLOSED
  return row.status === FINISHED ? { text: '已结束', background: RED } : { text: '去提交', background: BLUE }
}

export function getClassinfo(row: Task, classes: TaskClass[], grades: Choice[]): string[] {
  const names =
    classes.length && row.classids && row.type !== COLLECTIVE
      ? classes
          .filter(({ id }) => holds(row.classids, id))
          .map(({ username, classname }) => toText(username || classname))
      : grades.filter(({ value }) => holds(row.gradeid, value)).map(({ text }) => text)
  return names.length ? names : split(row.classnames || row.gradename)
}

/** Which submissions count for each tab of the teacher's page. */
const ON_TAB = [isWaiting, (tally: Tally) => !isWaiting(tally) && !isGraded(tally), isGraded]

/** The first of the task's classes with a submission on this tab. */
function firstClass(row: Task, classes: TaskClass[], flag: number): Loose {
  const ids = split(toText(row.classids))
  const first = ids.find((id) => classes.some((one) => sameId(one.id, id))) ?? ids[0]
  const noted = row.getNum?.[0] ? talliesOf(row).filter(ON_TAB[flag]) : []
  return noted.some(({ classid }) => sameId(classid, first)) ? first : (noted[0]?.classid ?? first)
}

/** The page that a tap on a task opens, or the reason why it can't be opened. */
export function detailLink(row: Task, all: TaskClass[], flag: number, isTeacher: boolean) {
  if (!all.length) return '没有班级信息'
  if (row.getNum?.every((count) => !count)) return '没有学生'
  if (!isTeacher && isUpcoming(row)) return '未开始!'
  const isCollective = row.type === COLLECTIVE
  if (isCollective && empty(row.gradeid)) return '没有年级信息'
  const gradeid = isCollective && { gradeid: row.gradeid }
  if (!empty(row.classids))
    return {
      classes: all,
      query: { ...gradeid, classids: row.classids, classid: firstClass(row, all, flag) },
    }
  const classes = all.filter((one) => hasTask(row, one))
  if (!classes.length) return '没有班级信息'
  return {
    classes,
    query: { ...gradeid, classids: classes.map(({ id }) => id).join(), classid: classes[0].id },
  }
}

const STUDENT_ACTIONS = ['submit', 'update', 'revise', 'withdraw']
const TEACHER_ACTIONS = ['repulse', 'check', 'praise']

/** Whether a notice from the service affects the list. */
export function concernsList(notice: Open, rows: Task[], isTeacher: boolean, tab: number): boolean {
  const isShown = (id: unknown) => rows.some((row) => sameId(row.id, id))
  if (notice._type === 'Course.Homework')
    return !isTeacher && (notice.action === 'add' ? tab === 0 : isShown(notice.id))
  const actions = isTeacher ? STUDENT_ACTIONS : TEACHER_ACTIONS
  return (
    notice._type === 'Course.HomeworkStudent' &&
    isShown(notice.homeworkid) &&
    actions.includes(toText(notice.action))
  )
}
