// Data stored for each viewer: favourites, watch records and search texts.
import { Done, found, list, mine, nextId, pageOf, refuse, removeRow, text, whole } from '../core/index.ts'
import type { Call, Family, Member, School } from '../core/index.ts'
import { alsoForGuests, lessonRow, liveLessons, markOf, ownAuthor, type Mark } from './tables.ts'

/**
 * Returns a new array of the stored rows, so a caller can remove rows from the table while looping
 * over the result.
 */
const ownRows = <Row extends { memcode: string }>(rows: Row[], member: Member) =>
  rows.filter(({ memcode }) => memcode === member.uniquecode)

/**
 * Limits new marks to live lessons; a draft or a suspended author's lesson counts as missing.
 */
const watchable = ({ school, params }: Call) => found(liveLessons(school), params.lesson_id, '微课不存在')

/**
 * Keeps the table sorted from newest to oldest. The row may be new, so this relies on removeRow
 * accepting a row that isn't in the table.
 */
function moveToFront<Row>(rows: Row[], row: Row) {
  removeRow(rows, row)
  rows.unshift(row)
}

/**
 * A repeated search moves its entry to the front under the same id, so a member has one entry for
 * each text.
 */
export function rememberSearch(school: School, member: Member, searchtxt: string) {
  const { searches } = school.lessons
  const known = ownRows(searches, member).find((entry) => entry.searchtxt === searchtxt)
  moveToFront(searches, known ?? { id: nextId(school), memcode: member.uniquecode, searchtxt })
}

/** A page of favourites or watch records. A row's `id` is its own, and `lesson_id` the lesson's. */
function markPage({ school, member, params }: Call, marks: Mark[]) {
  const live = liveLessons(school)
  // A mark whose lesson isn't live is left out but stays stored, so it shows up again if the
  // lesson returns. The mark's id is spread last, because lessonRow brings the lesson's id.
  const rows = ownRows(marks, member).flatMap(({ id, lesson_id }) => {
    const lesson = live.find((row) => row.id === lesson_id)
    return lesson ? [{ ...lessonRow(school, lesson, member), id, lesson_id }] : []
  })
  return pageOf(rows, params)
}

function removeMarks({ params, member }: Call, marks: Mark[]): number {
  // Checks the existence and owner of each mark before the first removal, so a refused request
  // removes nothing.
  const doomed = list(params.ids).map((id) => mine(found(marks, id), 'memcode', member))
  for (const mark of doomed) removeRow(marks, mark)
  return doomed.length
}

/** Saves how far a lesson was watched, with one record for each member and lesson. The sent id may be a deleted one. */
function saveLook(call: Call): number {
  const { school, member, params } = call
  const lesson = watchable(call)
  const { looks } = school.lessons
  const reached = { looktime: whole(params.looktime), total: whole(params.total) }
  // Found by member and lesson, not by the sent id.
  const known = markOf(looks, lesson.id, member)
  const look = Object.assign(
    known ?? { id: nextId(school), lesson_id: lesson.id, memcode: member.uniquecode },
    reached,
  )
  // Counts a member's first watch record, so saving progress again doesn't raise the views.
  if (!known) lesson.looknum++
  moveToFront(looks, look)
  return look.id
}

export const viewerRecords: Family = {
  'GET /Course.LessonLook/index': alsoForGuests((call) => markPage(call, call.school.lessons.looks)),
  'POST /Course.LessonLook/add': saveLook,
  'POST /Course.LessonLook/update': saveLook,
  'POST /Course.LessonLook/delete': (call) =>
    new Done('删除成功', removeMarks(call, call.school.lessons.looks)),

  'GET /Course.LessonCollect/index': alsoForGuests((call) => markPage(call, call.school.lessons.favourites)),

  'POST /Course.LessonCollect/add': (call) => {
    const { school, member } = call
    const lesson = watchable(call)
    // ownAuthor also creates the record of a member who has none yet.
    if (lesson.lectureid === ownAuthor(school, member).id) refuse('自己不用收藏')
    const { favourites } = school.lessons
    // Adding a favourite twice returns the id of the first one and just moves it to the front.
    const favourite = markOf(favourites, lesson.id, member) ?? {
      id: nextId(school),
      lesson_id: lesson.id,
      memcode: member.uniquecode,
    }
    moveToFront(favourites, favourite)
    return new Done('收藏成功', favourite.id)
  },

  'POST /Course.LessonCollect/delete': (call) =>
    new Done('已取消收藏', removeMarks(call, call.school.lessons.favourites)),

  'GET /Course.LessonSearch/index': alsoForGuests(({ school, member, params }) =>
    pageOf(ownRows(school.lessons.searches, member), params),
  ),

  // `ids` is "all", the id of an entry, or its text.
  'POST /Course.LessonSearch/delete': ({ school, member, params }) => {
    const { searches } = school.lessons
    const own = ownRows(searches, member)
    const wanted = text(params.ids).trim()
    // The text is tried before the id, so for a search for "12" the entry with that text wins over
    // the entry with id 12.
    const entry =
      own.find(({ searchtxt }) => searchtxt === wanted) ?? own.find(({ id }) => String(id) === wanted)
    // Without a match, nothing is removed and the reply reports 0.
    const doomed = own.filter((row) => wanted === 'all' || row === entry)
    for (const row of doomed) removeRow(searches, row)
    return new Done('删除成功', doomed.length)
  },
}
