import { HOUR, named, nextId } from '../../core/index.ts'
import type { Member, School } from '../../core/index.ts'
import { BLANK_TASK, STATUS } from '../tasks/tree.ts'
import type { Task, TaskManager } from '../tasks/tree.ts'
import { pastHour } from './dates.ts'
import { paragraphs } from './html.ts'

/** An assignment. The receiver is an account or member code; `below` are the assignments that the receiver passed on. */
export type Share = [receiver: string, fields?: Partial<Task>, below?: Share[]]

/** The task managers and projects of one unit. */
export interface TaskOffice {
  publisher: string
  /** the project of each task manager */
  projects: Record<string, string>
  tasks: [
    title: string,
    insist: string,
    daysAgo: number,
    daysLeft: number,
    fields: Partial<Task>,
    shares: Share[],
  ][]
}

/** See `pastHour`. */
export type Past = (daysAgo: number, hour: number) => number

export function seedTasks(school: School, units: ((school: School, past: Past) => TaskOffice)[]) {
  const past: Past = (daysAgo, hour) => pastHour(school.clock.now(), daysAgo, hour)
  const tasks: Task[] = []
  const taskManagers: TaskManager[] = []
  const offices = units.map((unit) => unit(school, past))

  for (const { publisher, projects } of offices) {
    const { school_id } = named(school, publisher)
    for (const [account, name] of Object.entries(projects)) {
      const { uniquecode } = named(school, account)
      taskManagers.push({ id: nextId(school), school_id, uniquecode, name, isRemoved: false })
    }
  }

  /** Adds a task or assignment, and those that its receiver passed on. */
  const add = (
    giver: Member,
    holder: Member,
    create_time: number,
    fields: Partial<Task>,
    shares: Share[],
  ) => {
    const id = nextId(school)
    tasks.push({ ...BLANK_TASK, id, school_id: giver.school_id, create_time, ...fields })
    for (const [account, own, below = []] of shares) {
      const receiver = named(school, account)
      const tasker = taskManagers.find(
        ({ school_id, uniquecode }) => school_id === holder.school_id && uniquecode === receiver.uniquecode,
      )!.id
      const handedOn = below.length && {
        publisher: receiver.uniquecode,
        publishtime: create_time + HOUR,
        dstatus: STATUS.running,
      }
      add(holder, receiver, create_time, { pid: id, tasker, ...handedOn, ...own }, below)
    }
  }
  for (const office of offices) {
    const publisher = named(school, office.publisher)
    for (const [title, insist, daysAgo, daysLeft, fields, shares] of office.tasks) {
      const starttime = past(daysAgo, 8)
      const common = {
        ...{ title, insist: paragraphs(insist), tasktype: 1, status: STATUS.running },
        ...{ publisher: publisher.uniquecode, publishtime: starttime },
        ...{ starttime, endtime: past(-daysLeft, 18) },
      }
      add(publisher, publisher, starttime, { ...common, ...fields }, shares)
    }
  }
  return { tasks, taskManagers }
}

/** An assignment that was confirmed in the morning and submitted, by default yesterday afternoon. */
export function handedIn(past: Past, status: number, note: string, more: Partial<Task> = {}): Partial<Task> {
  const { finishtime = past(1, 16.5) } = more
  return { confirmtime: finishtime - 6 * HOUR, status, note, finishtime, ...more }
}
