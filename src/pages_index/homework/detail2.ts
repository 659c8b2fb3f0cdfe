import { minuteText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { writeAttachText } from '@/kit/attach/text'
import { serviceClock } from '@/lib/service-clock'
import {
  ANSWER,
  DAY,
  FINISHED,
  isGraded,
  isWaiting,
  secondsOf,
  timeOf,
  WORK,
  type Submission,
  type Task,
} from './record'

/** Whether it is too late to submit. */
export function getSubmit(task: Task, status: number): boolean {
  const grace = task.delay === 1 ? DAY / 1000 : 0
  return (
    status === WORK.opened &&
    (task.status === FINISHED || secondsOf(serviceClock.now()) > secondsOf(task.endtime) + grace)
  )
}

/** An addition to the question before withdrawing: if the deadline has passed, the work can't be submitted again. */
export function withdrawalLoss(task: Task, status: number): string {
  const isFinal = status === WORK.submitted && getSubmit(task, WORK.opened)
  if (!isFinal) return ''
  return `${task.status === FINISHED ? '任务已结束' : '已过截止时间'}，撤回后不能再提交`
}

export function getAnswer({ answerflag, answertime }: Task, status: number): boolean {
  if (answerflag === ANSWER.timed) return serviceClock.now() >= timeOf(answertime)
  if (answerflag === ANSWER.submitted) return isWaiting({ status }) || isGraded({ status })
  return answerflag === ANSWER.graded && isGraded({ status })
}

export function getAnswerText({ answerflag, answertime }: Task): string {
  if (answerflag === ANSWER.timed) return `提交后${minuteText(answertime)}起可见`
  return answerflag === ANSWER.submitted ? '提交后可见' : '批改后可见'
}

export const statusOf = ({ status }: Submission): number => Number(status) || WORK.opened

export const isCorrecting = (status: number): boolean => status === WORK.returned || status === WORK.corrected

/** Whether the newer version of a work still has the answer that is being written. */
export const isSameAnswer = (work: Submission, newer: Submission): boolean =>
  isCorrecting(statusOf(work)) === isCorrecting(statusOf(newer)) && statusOf(newer) >= statusOf(work)

/** The fields to submit, or the reason why that isn't possible yet. */
export function answerOf(
  status: number,
  content: string,
  recordings: AttachItem[],
  files: AttachItem[],
): Submission | string {
  const list = [...recordings, ...files.map((file) => ({ ...file, duration: 0 }))]
  if (!list.length) return content.trim() ? '未上传规定格式内容' : '未提交作业内容'
  if (list.some(({ url }) => !url)) return '内容还未上传完成!'
  const text = writeAttachText(list, { fields: 'url,name,check,type,duration' })
  return isCorrecting(status) ? { content1: content, annexlist1: text } : { content, annexlist: text }
}

export function withdrawn(status: number): Submission {
  if (status === WORK.submitted) return { status: WORK.opened, content: '', annexlist: '' }
  return status === WORK.corrected ? { status: WORK.returned, content1: '', annexlist1: '' } : {}
}
