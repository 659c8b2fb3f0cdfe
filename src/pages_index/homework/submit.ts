import { differs } from '@/common/articles/draft'
import { sameId } from '@/common/list'
import { minuteText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { writeAttachText } from '@/kit/attach/text'
import { serviceClock } from '@/lib/service-clock'
import { date, getDays } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import {
  ANSWER,
  COLLECTIVE,
  countWorks,
  holds,
  talliesOf,
  timeOf,
  type Tally,
  type Task,
  type TaskClass,
} from './record'

export type TimeField = 'starttime' | 'endtime' | 'answertime'

/** A task while it is being written. Times are in ms; 0 means not set. */
export type TaskForm = Omit<Task, 'id' | 'delay' | TimeField> &
  Record<TimeField, number> & { id?: Loose; delay: boolean; subject?: string }

export const visibleArr = [
  { value: 0, text: '相互不可见' },
  { value: 2, text: '优秀作业相互可见' },
]
export const answerArr = ['批改后显示', '提交后显示', '定时显示'].map((text, value) => ({ value, text }))
export const semesterArr = ['上学期', '下学期'].map((text, value) => ({ value, text }))

export const endOfDay = (time = serviceClock.now()): number => getDays(time)[1]

export const emptyForm = (type: number): TaskForm => ({
  year: '',
  semester: 0,
  type,
  title: '',
  subjectid: '',
  subject: '',
  content: '',
  method: 1,
  starttime: 0,
  endtime: endOfDay(),
  visible: 2,
  delay: false,
  answerflag: ANSWER.graded,
  answertime: 0,
  answer: '',
})

export const formOf = (row: Task): TaskForm => ({
  ...row,
  semester: Number(row.semester) || 0,
  delay: !empty(row.delay),
  starttime: timeOf(row.starttime),
  endtime: timeOf(row.endtime),
  answertime: timeOf(row.answertime),
})

export function getTitle(subject: string, start = 0): string {
  const time = start || serviceClock.now()
  return `${date('mm月dd日', time)}(周${date('ww', time)})${subject && `${subject}任务`}`
}

export const hasTimedAnswer = ({ answerflag }: TaskForm): boolean => answerflag === ANSWER.timed

/** The times after one of them was changed. Others that would now be too early are moved. */
export function withTime(form: TaskForm, field: TimeField, time: number): Record<TimeField, number> {
  const changed: TaskForm = { ...form, [field]: time }
  const { starttime, endtime, answertime } = changed
  if (field === 'answertime') return { starttime, endtime, answertime }
  const notBefore = (other: number) => (other >= time ? other : field === 'starttime' ? endOfDay(time) : time)
  return {
    starttime,
    endtime: notBefore(endtime),
    answertime: hasTimedAnswer(form) ? notBefore(answertime) : answertime,
  }
}

/** The times when an unsent form is opened again. If the deadline has passed, they are reset. */
export function currentTimes(form: TaskForm): Record<TimeField, number> {
  const { starttime, endtime, answertime } = form
  if (endtime >= serviceClock.now()) return { starttime, endtime, answertime }
  const end = endOfDay()
  return { starttime: 0, endtime: end, answertime: hasTimedAnswer(form) ? end : 0 }
}

/** Data of the page that isn't part of the form. */
export interface Extras {
  annexlist: AttachItem[]
  answerlist: AttachItem[]
  classids: Loose[]
  /** Whether the classes to choose from aren't loaded yet. */
  areClassesMissing?: boolean
  gradeid: Loose
  subject: string
  hasTimetable: boolean
}

function timesOf(form: TaskForm): Record<TimeField, string> {
  const start = form.starttime || serviceClock.now()
  const end = form.endtime || endOfDay(start)
  const answertime = hasTimedAnswer(form) ? minuteText(form.answertime || end) : ''
  return { starttime: minuteText(start), endtime: minuteText(end), answertime }
}

/** The record to send, or the message if the form isn't valid. */
export function recordOf(form: TaskForm, extras: Extras) {
  const isCollective = form.type === COLLECTIVE
  const times = timesOf(form)
  if (!form.content?.trim() && !extras.annexlist.length) return '作业内容为空'
  if (extras.hasTimetable && !form.starttime) return '未选择时间'
  if (!form.id && form.endtime && form.endtime < serviceClock.now()) return '结束时间小于当前时间'
  if (times.starttime > times.endtime) return '结束时间不得小于开始时间!'
  if (times.answertime && times.starttime > times.answertime) return '答案显示时间不得小于开始时间!'
  if (!isCollective && !extras.classids.length)
    return extras.areClassesMissing ? '请等待初始化' : '未选择班级'
  if ([...extras.annexlist, ...extras.answerlist].some(({ url }) => !url)) return '内容还未上传完成!'
  return {
    ...form,
    ...times,
    ...(isCollective
      ? { gradeid: extras.gradeid, ...(!holds(form.gradeid, extras.gradeid) && { classids: '' }) }
      : { classids: extras.classids.join(), gradeid: undefined }),
    title: form.title.trim() || getTitle(extras.subject, form.starttime),
    delay: Number(form.delay),
    annexlist: writeAttachText(extras.annexlist, {}) || null,
    answerlist: writeAttachText(extras.answerlist, {}) || null,
  }
}

/** The title and text of the question if removing a class would hide submissions; undefined if not. */
export function hidingQuestion(
  form: TaskForm,
  record: Pick<Task, 'classids' | 'gradeid'>,
  classes: TaskClass[],
): [title: string, content: string] | undefined {
  const isCollective = form.type === COLLECTIVE
  const stays = ({ classid }: Tally) =>
    isCollective ? holds(form.gradeid, record.gradeid) : holds(record.classids, classid)
  const hidden = talliesOf(form).filter((tally) => !stays(tally))
  const { works, graded } = countWorks(hidden)
  if (!works) return undefined
  const names = classes.filter(({ id }) => hidden.some(({ classid }) => sameId(classid, id)))
  return [
    `确认取消${names.map(({ username }) => username).join('、')}吗？`,
    `${isCollective ? '至少' : ''}已有${works}份作业${graded ? `，其中${graded}份已批改` : ''}，取消后将看不到`,
  ]
}

/** Whether a published task is the one that was sent. The service may fill in texts that are empty, such as the classes. */
export function isSameTask(task: Task, sent: Omit<Task, 'id'>): boolean {
  const filledIn = Object.entries(formOf({ ...sent, id: task.id })).filter(([, value]) => value !== '')
  return !differs(Object.fromEntries(filledIn), formOf(task))
}
