/*
 * Serves the routes for browsing lessons and for authors who manage their own. Reads start from
 * liveLessons or ownLessons, which approve due reviews first, then narrow that array and hand it
 * to lessonPage. Writes fetch a stored row through ownLesson and change it in place, so no
 * separate save follows. For new and edited lessons, contentOf checks the fields and submit then
 * decides whether a review starts.
 */
import {
  Done,
  found,
  list,
  nextId,
  pageOf,
  refuse,
  removeRow,
  SUBJECTS,
  text,
  textOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, OpenCall, School } from '../core/index.ts'
import {
  alsoForGuests,
  AUTHOR,
  follows,
  LESSON,
  lessonRow,
  liveLessons,
  ownAuthor,
  startReview,
  tablesOf,
  UNREVIEWED,
  type Lesson,
} from './tables.ts'
import { rememberSearch } from './viewers.ts'

/**
 * Both are non-zero, because inChannel takes 0 as a missing choice and falls back to recommended.
 */
const CHANNEL = { recommended: -2, followed: -1 }
const USUAL_TAGS = ['知识点精讲', '例题讲解', '易错题', '实验演示', '考前复习']

/**
 * Drops empty texts, so lessons with the groupname '' add no album, and keeps the order of first
 * appearance.
 */
const distinct = (texts: string[]) => [...new Set(texts.filter(Boolean))]
const albumsOf = (lessons: Lesson[]) => distinct(lessons.map(({ groupname }) => groupname))
const subjectName = (id: number) => textOf(SUBJECTS, id)

/**
 * Pages first, so that lessonRow, which searches authors and marks for each lesson, runs just for
 * the rows of this page.
 */
function lessonPage({ school, member, params }: OpenCall, lessons: Lesson[]) {
  const { rows, total } = pageOf(lessons, params)
  return { rows: rows.map((lesson) => lessonRow(school, lesson, member)), total }
}

/**
 * Can add an author record even on a GET, because ownAuthor creates a missing one. The array is
 * new, but its rows are the stored ones.
 */
function ownLessons({ school, member }: Call): Lesson[] {
  const { id } = ownAuthor(school, member)
  return tablesOf(school).lessons.filter(({ lectureid }) => lectureid === id)
}

/**
 * Searches the caller's lessons alone, so another author's id ends like an unknown one.
 */
const ownLesson = (call: Call, id = call.params.id) => found(ownLessons(call), id, '微课不存在')

function activeAuthor({ school, member }: Call) {
  const author = ownAuthor(school, member)
  return author.status === AUTHOR.active ? author : refuse('通过作者审核后才能发布视频')
}

/**
 * With subject_id 12, a lesson passes if its subject is 12; with -2 or none, each lesson passes.
 * The followed channel is empty for a caller without a member.
 */
function inChannel({ school, member, params }: OpenCall, lesson: Lesson): boolean {
  const channel = whole(params.subject_id) || CHANNEL.recommended
  if (channel === CHANNEL.followed) return !!member && follows(ownAuthor(school, member), lesson.lectureid)
  return channel === CHANNEL.recommended || channel === lesson.subject_id
}

/**
 * The line breaks keep a word from matching across the end of one field and the start of the next.
 * Empty words match each lesson, so the list needs no special case without a search.
 */
function isFoundBy(school: School, lesson: Lesson, words: string): boolean {
  const { description, label, groupname, nick } = lessonRow(school, lesson)
  const searched = [description, label, groupname, nick, subjectName(lesson.subject_id)].join('\n')
  return searched.toLowerCase().includes(words.toLowerCase())
}

/** The fields that an author can set, which don't include the state of the review. */
function contentOf(params: Fields) {
  const content = {
    video: text(params.video),
    poster: text(params.poster),
    description: text(params.description).trim(),
    subject_id: whole(params.subject_id),
    label: text(params.label),
    groupname: text(params.groupname).trim(),
    draft: whole(params.draft) ? 1 : 0,
  }
  if (!/^(\/|https?:\/\/)/.test(content.video)) refuse('未上传视频')
  if (!content.description) refuse('未描述视频')
  if (!subjectName(content.subject_id)) refuse('未选择学科')
  return content
}

/** Submits a lesson for review. Rejected lessons need an appeal, and drafts can't be reviewed. */
function submit(school: School, lesson: Lesson): Done {
  // A new lesson counts as waiting, since UNREVIEWED has status 0, which is inReview.
  const isWaiting = lesson.status === LESSON.inReview || lesson.status === LESSON.appealed
  // Cancels a pending review. Otherwise tablesOf would approve a lesson that has just been turned
  // back into a draft.
  lesson.review_time = 0
  if (!lesson.draft) return new Done('已存草稿', lesson.id)
  if (isWaiting) startReview(school, lesson)
  return new Done(isWaiting ? '已提交审核' : '修改成功', lesson.id)
}

export const courseLesson: Family = {
  'GET /Course.Subject/index': ({ params }) => {
    // The comparator is needed because the default sort compares texts and would put 12 before 2.
    const ids = [...new Set(SUBJECTS.map(({ value }) => value))].sort((a, b) => a - b)
    return pageOf(
      ids.map((subject_id) => ({ subject_id, subject_name: subjectName(subject_id) })),
      params,
    )
  },

  'GET /Course.Lesson/index': {
    anyone: (call) => {
      const { school, member, params } = call
      const words = text(params.searchtxt).trim()
      if (words && member && !member.guest) rememberSearch(school, member, words)
      const live = liveLessons(school)
      const shown = live.filter((lesson) => inChannel(call, lesson) && isFoundBy(school, lesson, words))
      // Taken from the live lessons rather than the shown ones, so the choice of subjects doesn't
      // shrink with the channel or the search.
      const subjectes = [...new Set(live.map(({ subject_id }) => subject_id))]
        .sort((a, b) => a - b)
        .map((value) => ({ value, text: subjectName(value) }))
      return { ...lessonPage(call, shown), subjectes }
    },
  },

  'GET /Course.Lesson/getHotvideos': alsoForGuests((call) =>
    lessonPage(
      call,
      liveLessons(call.school).sort((a, b) => b.looknum - a.looknum),
    ),
  ),

  // With `lectureid`, an author's published lessons; without, all of the caller's own.
  'GET /Course.Lesson/lessonlist': alsoForGuests((call) => {
    const author = whole(call.params.lectureid)
    const album = text(call.params.groupname)
    const all = author
      ? liveLessons(call.school).filter(({ lectureid }) => lectureid === author)
      : ownLessons(call)
    // The filter makes a copy, so the sort below leaves the table alone. That sort is stable:
    // pinned lessons come first and the others keep their order.
    const shown = all.filter(({ groupname }) => !album || groupname === album)
    return {
      ...lessonPage(
        call,
        shown.sort((a, b) => b.topstatus - a.topstatus),
      ),
      groupes: albumsOf(all),
    }
  }),

  'GET /Course.Lesson/auditlist': alsoForGuests((call) =>
    lessonPage(
      call,
      ownLessons(call).filter(({ draft, status }) => draft && status !== LESSON.live),
    ),
  ),

  'GET /Course.Lesson/view': (call) => lessonRow(call.school, ownLesson(call), call.member),

  'GET /Course.Lesson/getLabel': (call) =>
    distinct([...ownLessons(call).flatMap(({ label }) => list(label)), ...USUAL_TAGS]),

  'GET /Course.Lesson/getGroupname': (call) => albumsOf(ownLessons(call)),

  'POST /Course.Lesson/add': (call) => {
    const { school, params } = call
    const lectureid = activeAuthor(call).id
    const lesson = {
      ...contentOf(params),
      ...UNREVIEWED,
      id: nextId(school),
      lectureid,
      topstatus: 0,
      looknum: 0,
    }
    // Added at the front, as the table runs from newest to oldest. submit then changes this same
    // stored object.
    school.lessons.lessons.unshift(lesson)
    return submit(school, lesson)
  },

  'POST /Course.Lesson/update': (call) => {
    const lesson = ownLesson(call)
    activeAuthor(call)
    // Fields that weren't sent keep their stored values. contentOf picks the settable ones, so a
    // sent status or looknum has no effect.
    const content = contentOf({ ...lesson, ...call.params })
    // Must run before Object.assign overwrites the old video. A replaced video sends a live lesson
    // back to review, while a changed description leaves it live.
    if (lesson.status === LESSON.live && content.video !== lesson.video) lesson.status = LESSON.inReview
    return submit(call.school, Object.assign(lesson, content))
  },

  'POST /Course.Lesson/updateExt': (call) => {
    const lesson = ownLesson(call)
    if (lesson.status !== LESSON.live) refuse('通过审核的视频才能置顶')
    lesson.topstatus = whole(call.params.topstatus) ? 1 : 0
    return new Done('操作成功', lesson.id)
  },

  'POST /Course.Lesson/appeal': (call) => {
    const lesson = ownLesson(call)
    // An appealed lesson may appeal again, which replaces the text and restarts the waiting time.
    const isRefused = [LESSON.rejected, LESSON.appealed].includes(lesson.status)
    if (!lesson.draft || !isRefused) refuse('只有未通过的视频可以申诉')
    Object.assign(lesson, { status: LESSON.appealed, appeal: text(call.params.appeal) })
    startReview(call.school, lesson)
    return new Done('申诉已提交', lesson.id)
  },

  'POST /Course.Lesson/delete': (call) => {
    // Looks up each id before removing anything, so one unknown id refuses the request with the
    // table unchanged.
    const doomed = list(call.params.ids).map((id) => ownLesson(call, id))
    for (const lesson of doomed) removeRow(call.school.lessons.lessons, lesson)
    return new Done('删除成功', doomed.length)
  },
}
