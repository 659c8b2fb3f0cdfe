// The tables of the teaching office. Times are in seconds; fields ending in `ids` are comma lists.
import type { Task, TaskManager } from './tasks/tree.ts'

/** An article of the school checklist. */
export interface Article {
  id: number
  school_id: number
  /** the publisher's name */
  author: string
  title: string
  content: string
  create_time: number
  task_time: number
}

/** A member's work log of one week. */
export interface Job {
  id: number
  school_id: number
  mem_id: number
  /** the week's Monday: "2026-03-02" */
  datestart: string
  year: number
  week: number
  title: string
  summary: string
  content: string
  /** an entry for each weekday; `week` is 1 for Monday */
  sub: { id: number; week: number; content: string }[]
  update_time: number
}

export interface ClassNotice {
  id: number
  school_id: number
  memcode: string
  /** 0 classes, 1 a grade, 2 the school, 3 teaching (classes) */
  type: number
  level: number
  title: string
  gradeids: string
  classids: string
  content: string
  /** midnight at which the first and the last day begin */
  starttime: number
  endtime: number
  /** 1 if it is published */
  status: number
  create_time: number
}

export interface Topic {
  id: number
  school_id: number
  /** the author's code */
  mid: string
  type: number
  title: string
  /** a comma list */
  grade_id: string
  subject_id: number
  classids: string
  question: string
  answer: string
  analysis: string
  /** the memory test for a recitation */
  reading: string
  /** midnight at which the first and the last day begin */
  date: number
  end_time: number
  create_time: number
}

/** A chapter of a teacher's lesson plan. */
export interface Plan {
  id: number
  school_id: number
  mem_id: number
  plan_name: string
  type: number
  year: string
  semester: number
  grade_id: number
  subject_id: number
  version_id: number
  title_id: number
  titlename: string
  /** 1 if others can read it */
  status: number
  rate: number
  update_time: number
}

export interface Resource {
  id: number
  school_id: number
  mem_id: number
  plan_id: number
  title_id: number
  year: string
  semester: number
  /** the kinds of content, a comma list: 0 `doc`, 1 `image`, 2 `audio`, 3 `video`, 4 `file`, 5 `quote`, 6 `web` */
  type: string
  /** a comma list: 1 before, 2 in, 3 after class */
  res_group: string
  reskey: number
  grade_id: number
  subject_id: number
  gradeids: string
  classids: string
  describtion: string
  doc: string
  image: string
  audio: string
  video: string
  file: string
  web: string
  /** no form shows it */
  quote?: string
  /** midnight at which the first and the last day begin; 0 for none */
  starttime: number
  endtime: number
  /** 1 for a flipped-classroom video, whose views are counted in `looks` */
  fliped: number
  looks: number
  create_time: number
}

/** The tables. Lists are sorted from newest to oldest. */
export interface OfficeTables {
  tasks: Task[]
  taskManagers: TaskManager[]
  checklist: Article[]
  jobs: Job[]
  classNotices: ClassNotice[]
  topics: Topic[]
  plans: Plan[]
  resources: Resource[]
}
