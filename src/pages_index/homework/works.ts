// Reads tasks and the submissions of a class, and sends the teacher's decisions about them.
import { confirm } from '@/common/dialogs'
import { unsentOf } from '@/common/forms/keep'
import { sameId } from '@/common/list'
import { aroundRow, convertReply, rowIn } from '@/common/newest'
import { rowsIn } from '@/common/stored'
import { api } from '@/lib/api'
import { isMissing, succeeded, type Paged, type Reply } from '@/lib/http'
import { toText } from '@/lib/utils'
import { state } from '@/store'
import { checkerName, studentName } from './people'
import {
  getAnnexList,
  getLevel,
  isGraded,
  isWaiting,
  levelOf,
  toTask,
  type Submission,
  type Task,
  type Work,
} from './record'

/** Reads a teacher's own task again. */
export function newestTask({ id, type }: Partial<Pick<Task, 'id' | 'type'>>): Promise<Reply<Task>> {
  const { school_id: schoolid, uniquecode: memcode } = state.vuex_user.userInfo ?? {}
  const query = { ...aroundRow(), role: 'teach', schoolid, memcode, type }
  return convertReply(rowIn(api.homeworkIndex<Paged<Task>>(query), id), toTask)
}

/** Why the service shows no work on this task, for example since it was deleted; '' if another try may help. */
export const refusalOf = (reply: Reply<unknown>) =>
  !succeeded(reply) && isMissing(reply) ? reply.msg || '没有找到这条记录' : ''

/** Reads the submissions. If that fails, `works` is missing, and `msg` may say why. */
export async function readWorks(
  { homeworkid, classid, gradeid }: Pick<Submission, 'homeworkid' | 'classid' | 'gradeid'>,
  more: { master?: 1 } = {},
): Promise<{ works?: Work[]; msg?: string; refusal?: string }> {
  const { role, userInfo = {} } = state.vuex_user
  const asker = { schoolid: userInfo.school_id, memcode: userInfo.uniquecode, role }
  const query = { ...asker, homeworkid, classid, gradeid, ...more }
  const reply = await api.homeworkStudentIndex<Paged<Submission>>(query)
  if (!succeeded(reply)) return { msg: reply.msg, refusal: refusalOf(reply) }
  return {
    works: rowsIn(reply.data?.rows).map((row) => getAnnexList({ ...row, username: studentName(row) })),
  }
}

export type Decision = { status: number } & Pick<Submission, 'level' | 'review' | 'repulse'>

const urlsOf = (work: Work) => [work.annexlist, work.annexlist1].map((files) => files.map(({ url }) => url))

/** What a decision is based on: what comes from the student, and from teachers without the marks on pictures. */
export const basisOf = (work: Work) => ({
  handedIn: JSON.stringify([toText(work.content), toText(work.content1), ...urlsOf(work)]),
  decided: JSON.stringify([work.status, ...(isGraded(work) ? [levelOf(work), toText(work.review)] : [])]),
})

function changeOf(work: Work, isByStudent: boolean): string {
  const teacher = `${checkerName(work) || '其他'}老师`
  if (isGraded(work)) return `${teacher}已批改为${getLevel(work.level, 'text')}`
  if (!isByStudent) return `${teacher}已打回`
  return isWaiting(work) ? '学生修改了提交的内容' : '学生已撤回作业'
}

/** The grade that the teacher has sent last, by submission: without a reply, it must not pass for a colleague's. */
const sentGrades = new Map<string, string>()

/**
 * Sends a decision about the submission that the teacher has read, or for which the text in `form` was written. If it has
 * changed since, the teacher is asked, and can look at the stored one first, which is passed to `show`.
 */
export async function sendDecision(
  read: Work,
  decision: Decision,
  request: (stored?: Work) => Promise<Reply>,
  show: (stored: Work) => void,
  form: object = {},
): Promise<Reply> {
  const id = toText(read.id)
  // The panel may show the next student before the stored work is there.
  const unsent = unsentOf(form)
  const send = (stored?: Work) => {
    if (isGraded(decision)) sentGrades.set(id, basisOf({ ...read, ...decision }).decided)
    return request(stored)
  }
  const { works, msg } = await readWorks(read)
  if (!works) return { msg }
  const stored = works.find((work) => sameId(work.id, id))
  if (!stored) return send()
  const [before, now] = [Object(unsent?.answered ?? basisOf(read)), basisOf(stored)]
  const isByStudent = now.handedIn !== before.handedIn
  if (!isByStudent && [before.decided, sentGrades.get(id)].includes(now.decided)) return send(stored)

  // An earlier request with the same decision may have been successful, although its reply got lost. Returns can't be
  // repeated.
  const isRepeated = Object.entries(decision).every(
    ([name, value]) => toText(Reflect.get(stored, name)) === toText(value),
  )
  if (isRepeated && !isByStudent)
    return isGraded(stored) ? send(stored) : { status: 200, data: { id: stored.id } }

  const mayGoOn = isWaiting(stored) || isGraded(stored)
  const goesOn = await confirm(`${read.username ?? ''}的作业有变化`, changeOf(stored, isByStudent), {
    showCancel: mayGoOn,
    cancelText: '查看',
    confirmText: mayGoOn ? '仍然提交' : '查看',
  })
  // From here on, the teacher has read the newest version.
  if (unsent) unsent.answered = now
  if (mayGoOn && goesOn) return send(stored)
  show(stored)
  return {}
}
