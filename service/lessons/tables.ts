import { isStaff, list, MINUTE, nextId, refuse } from '../core/index.ts'
import type { Call, Member, Operation, School } from '../core/index.ts'

export const AUTHOR = { inReview: 0, suspended: 1, banned: 2, active: 3 }
export const LESSON = { inReview: 0, appealed: 1, rejected: 2, live: 3 }

const REVIEW_TIME = MINUTE

interface Reviewed {
  status: number
  reason: string
  appeal: string
  /** When the pending review will be approved; 0 if there is none. */
  review_time: number
}

export interface Author extends Reviewed {
  id: number
  memcode: string
  nick: string
  avatar: string
  background: string
  note: string
  label: string
  /** The ids of followed authors, as a comma list. */
  focus: string
}

export interface Lesson extends Reviewed {
  id: number
  lectureid: number
  video: string
  poster: string
  description: string
  subject_id: number
  label: string
  groupname: string
  /** 1 for submitted for publication, 0 for draft. */
  draft: number
  topstatus: number
  looknum: number
}

/** A member's favourite or watch record. */
export interface Mark {
  id: number
  lesson_id: number
  memcode: string
}

/** The tables. Lessons, favourites, watch records and search texts are sorted from newest to oldest. */
export interface LessonTables {
  authors: Author[]
  lessons: Lesson[]
  favourites: Mark[]
  looks: (Mark & { looktime: number; total: number })[]
  searches: { id: number; memcode: string; searchtxt: string }[]
}

export const UNREVIEWED: Reviewed = { status: 0, reason: '', appeal: '', review_time: 0 }

export function startReview(school: School, row: Reviewed) {
  row.review_time = school.clock.now() + REVIEW_TIME
}

/** Returns the tables, after approving the reviews that are due, since the demo school has no reviewer. */
export function tablesOf(school: School): LessonTables {
  const grant = (rows: Reviewed[], status: number) => {
    for (const row of rows) {
      const isDue = row.review_time > 0 && row.review_time <= school.clock.now()
      if (isDue) Object.assign(row, { status, reason: '', review_time: 0 })
    }
  }
  grant(school.lessons.authors, AUTHOR.active)
  grant(school.lessons.lessons, LESSON.live)
  return school.lessons
}

export function newAuthor(id: number, { uniquecode, name, avatar }: Member): Author {
  const profile = { nick: name, avatar, background: '', note: '', label: '' }
  return { id, memcode: uniquecode, ...profile, focus: '', ...UNREVIEWED }
}

/**
 * The member's author record. Everybody has one, as it contains the authors they follow, but only staff are reviewed.
 */
export function ownAuthor(school: School, member: Member): Author {
  const { authors } = tablesOf(school)
  const known = authors.find(({ memcode }) => memcode === member.uniquecode)
  if (known) return known
  const author = newAuthor(nextId(school), member)
  if (!member.guest && isStaff(member)) startReview(school, author)
  authors.push(author)
  return author
}

export const follows = (viewer: Author, lectureid: number) => list(viewer.focus).includes(String(lectureid))

export function markOf<Row extends Mark>(marks: Row[], lessonid: number, member?: Member): Row | undefined {
  return marks.find(({ lesson_id, memcode }) => lesson_id === lessonid && memcode === member?.uniquecode)
}

/** The lessons that everybody can watch: published and approved ones of active authors. */
export function liveLessons(school: School): Lesson[] {
  const { authors, lessons } = tablesOf(school)
  const active = new Set(authors.filter(({ status }) => status === AUTHOR.active).map(({ id }) => id))
  return lessons.filter(
    ({ draft, status, lectureid }) => draft && status === LESSON.live && active.has(lectureid),
  )
}

export function collectnumOf(school: School, lesson: Lesson): number {
  return school.lessons.favourites.filter(({ lesson_id }) => lesson_id === lesson.id).length
}

/** A lesson as a list shows it to this member. */
export function lessonRow(school: School, lesson: Lesson, member?: Member) {
  const { authors, favourites, looks } = school.lessons
  const { nick, avatar, memcode } = authors.find(({ id }) => id === lesson.lectureid)!
  const viewer = authors.find((author) => author.memcode === member?.uniquecode)
  return {
    ...lesson,
    ...(memcode !== member?.uniquecode && { reason: '', appeal: '' }),
    url: lesson.video,
    nick,
    avatar,
    memcode,
    collectnum: collectnumOf(school, lesson),
    collectid: markOf(favourites, lesson.id, member)?.id ?? 0,
    lookid: markOf(looks, lesson.id, member)?.id ?? 0,
    focusid: viewer && follows(viewer, lesson.lectureid) ? viewer.id : 0,
  }
}

/** Lets guests call an operation, too, as they can browse the lessons. */
export function alsoForGuests(operation: (call: Call) => unknown): Operation {
  return { anyone: ({ member, ...call }) => operation({ ...call, member: member ?? refuse('请先登录') }) }
}
