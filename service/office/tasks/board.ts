/*
 * Shows tasks to their publishers and receivers and packs the submitted files into an archive.
 * `boardOf` picks the records that concern the member, `rowView` adds up to two levels of
 * assignments below, and `recordView` adds the counts and flags. Access has two steps: `mayRead`
 * covers the receiver and those who assigned the work, and `maySeeWork` also admits fellow
 * receivers to exemplary submissions. Nothing here changes a task; the download only adds an
 * archive to the school's files.
 */
import { extname } from 'node:path'
import { Done, list, ofMySchool, pageOf, passes, refuse, text, whole, zipOf } from '../../core/index.ts'
import type { Call, Family } from '../../core/index.ts'
import {
  ancestorsOf,
  childrenOf,
  descendantsOf,
  filledIn,
  foundTask,
  isClosed,
  isGiver,
  isReceiver,
  isSent,
  liveChildren,
  nameFor,
  parentOf,
  receiverOf,
  STATUS,
} from './tree.ts'
import type { Task } from './tree.ts'

type TaskView = ReturnType<typeof recordView> & { children: TaskView[] }

const NO_RIGHT = '没有查看该任务的权限'
/**
 * Blank values instead of missing fields, so that a record has the same shape for everybody.
 */
const WITHHELD = { note: '', upattach: '', backinfo: '', rate: 0 }

export const taskBoard: Family = {
  'GET /Electronic.Task/index': (call) => {
    const { params, member, school } = call
    const all = boardOf(call)
    // A message may point to an assignment inside a row, so the children are searched as well. The
    // row that is found decides the tab and overrides the requested status.
    const linked = all.find(({ row }) => holds(row, list(params.msgid)))
    const tab = linked?.tab ?? whole(params.status)
    const ids = list(params.id)
    // The sort only moves the linked row to the front. Other pairs compare as 0 and keep the order
    // of `boardOf`, because sorting is stable.
    const rows = all
      .filter((entry) => entry.tab === tab)
      .map(({ row }) => row)
      .filter((row) => row.title.includes(text(params.title)) && passes(params.tasktype, row.tasktype))
      .filter((row) => !ids.length || holds(row, ids))
      .sort((a, b) => Number(b === linked?.row) - Number(a === linked?.row))
    return {
      ...pageOf(rows, ids.length ? {} : params),
      taskeres: ofMySchool(school.office.taskManagers, member).filter(({ isRemoved }) => !isRemoved).length,
      ...(whole(params.msgid) && { msgidable: Number(Boolean(linked)), msgidstatus: tab }),
    }
  },

  'GET /Electronic.Task/viewList': (call) => {
    const task = foundTask(call, call.params.id)
    // The other assignments of the same task. For a task without a parent, they are the
    // assignments directly below it, so its receivers can open it too.
    const siblings = liveChildren(call.school, parentOf(call.school, task) ?? task)
    if (!mayRead(call, task) && !siblings.some((one) => isReceiver(call, one))) refuse(NO_RIGHT)
    // What a receiver has prepared for passing on, but not sent yet, stays hidden from the others.
    const isShown = isSent(task) || isReceiver(call, task)
    const row = rowView(call, task)
    return { rows: [isShown ? row : { ...row, children: [] }] }
  },

  'GET /Electronic.Task/detail': (call) => {
    const task = foundTask(call, call.params.id)
    // Without the right to see the work, the list is empty, whereas the download refuses the
    // request.
    return maySeeWork(call, task) ? handedIn(call, task).map(({ id, upattach }) => ({ id, upattach })) : []
  },

  'POST /Electronic.Task/downloadTask': (call) => {
    const task = foundTask(call, call.params.id)
    if (!maySeeWork(call, task)) refuse(NO_RIGHT)
    // `handedIn` covers only the records below, so the record's own files are added here.
    const entries = [task, ...handedIn(call, task)].flatMap((one) => archiveEntries(call, one))
    if (!entries.length) refuse('没有可下载的附件')
    return new Done('打包成功', call.school.files.add('.zip', zipOf(Object.fromEntries(entries))))
  },
}

/**
 * The tasks on a member's board, newest first. A receiver's tab depends on their own assignment, a publisher's on the
 * task.
 */
function boardOf(call: Call) {
  return call.school.office.tasks
    .filter(({ delete_time }) => !delete_time)
    .flatMap((own) => {
      // The row may be the parent, but the tab comes from `own`: a receiver who is finished sees
      // the task as closed while others still work on it.
      const top = rowFor(call, own)
      return top ? [{ row: rowView(call, top), tab: Number(isClosed(own)) }] : []
    })
    .sort((a, b) => b.row.create_time - a.row.create_time || b.row.id - a.row.id)
}

/** The record to show for `own`, the member's task or assignment. */
function rowFor(call: Call, own: Task): Task | undefined {
  // A record without `pid` is a task and belongs on its publisher's board only.
  if (!own.pid) return own.publisher === call.member.uniquecode ? own : undefined
  const parent = isReceiver(call, own) ? parentOf(call.school, own) : undefined
  if (!parent || !isSent(parent)) return undefined
  // Receivers normally see the whole task with the other assignments. If it was deleted, only
  // their own assignment remains.
  return parent.delete_time ? own : parent
}

function rowView(call: Call, top: Task): TaskView {
  // Deleted assignments stay visible to the person who gave them.
  const below = (task: Task) =>
    childrenOf(call.school, task).filter((child) => !child.delete_time || isGiver(call, child))
  const leaf = (task: Task) => ({ ...recordView(call, task), children: [] })
  // Only the member's own assignment is opened one level further. The others become leaves, which
  // also ends the nesting.
  const children = below(top).map((child) =>
    isReceiver(call, child)
      ? { ...recordView(call, filledIn(call.school, child)), children: below(child).map(leaf) }
      : leaf(child),
  )
  return { ...recordView(call, filledIn(call.school, top)), children }
}

function recordView(call: Call, task: Task) {
  // The counts cover direct assignments that aren't deleted. For the sample open day, with two
  // finished assignments, `taskmore`, `taskconfirm` and `taskfinish` are 2 and `taskupload` is 0.
  const children = liveChildren(call.school, task)
  const receiver = receiverOf(call.school, task)
  const count = (wanted: number) => children.filter(({ status }) => status === wanted).length
  return {
    ...task,
    ...(!maySeeWork(call, task) && WITHHELD),
    taskman: receiver ? nameFor(call.school, task.school_id, receiver) : '',
    taskself: Number(receiver === call.member),
    pushtask: Number(isGiver(call, task)),
    pusherself: Number(task.publisher === call.member.uniquecode),
    pushing: Number(isSent(task)),
    taskmore: children.length,
    taskconfirm: children.filter(({ confirmtime }) => confirmtime).length,
    taskfinish: count(STATUS.finished),
    taskupload: count(STATUS.submitted),
  }
}

function holds(row: TaskView, ids: string[]): boolean {
  return ids.includes(String(row.id)) || row.children.some((child) => holds(child, ids))
}

/** Whether a member can read a record: its receiver, and everybody who assigned it or a record above. */
function mayRead(call: Call, task: Task): boolean {
  // Someone who passes an assignment on becomes its publisher, so this check lets them read
  // everything below it.
  const chain = [task, ...ancestorsOf(call.school, task)]
  return isReceiver(call, task) || chain.some(({ publisher }) => publisher === call.member.uniquecode)
}

/** Whether a member can see a submission. Exemplary ones are also visible to the other receivers. */
function maySeeWork(call: Call, task: Task): boolean {
  if (mayRead(call, task)) return true
  // `share` marks an exemplary submission; without it there is no parent to check and the answer
  // is no.
  const parent = task.share ? parentOf(call.school, task) : undefined
  return Boolean(parent && liveChildren(call.school, parent).some((one) => isReceiver(call, one)))
}

/** All submissions below the record. */
function handedIn({ school }: Call, task: Task): Task[] {
  return descendantsOf(school, task).filter(({ finishtime, upattach }) => finishtime && upattach)
}

/** The files of an archive, with a folder for each receiver. Names can't point outside of it. */
function archiveEntries({ school }: Call, task: Task): [string, Buffer][] {
  // Separators, colons and double dots become underscores: "a/../b" turns into "a___b". The id in
  // the folder name keeps receivers with the same name apart.
  const safe = (name: string) => name.replace(/[\\/:]|\.\./g, '_')
  const folder = safe(`${receiverOf(school, task)?.name ?? ''}-${task.id}`)
  return task.upattach.split('|').flatMap((item, index) => {
    const [url, name = ''] = item.split(',')
    const content = school.files.read(url)
    // The extension comes from the address and is added only if the name lacks it: "plan" stored
    // as ".docx" becomes "plan.docx".
    const fileName = name.endsWith(extname(url)) ? name : name + extname(url)
    // A file that can't be read is left out. The numbers follow the position in the list, so they
    // can have gaps, but equal names don't collide.
    return content ? [[`${folder}/${index + 1}-${safe(fileName)}`, content]] : []
  })
}
