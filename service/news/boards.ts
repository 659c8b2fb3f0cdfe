// The four boards of a school: notices with the calendar, routine checks, the campus circle, safety records.
import { Done, found, memberById, mine, nextId, refuse, removeRow, whole } from '../core/index.ts'
import type { Call, Family, Member, OpenCall, Operation, School } from '../core/index.ts'
import {
  articleView,
  blankArticle,
  isCalendarEntry,
  isInScope,
  isInsider,
  latest,
  tellReaders,
  writtenFields,
} from './articles.ts'
import { GROUPS, MENUS } from './tables.ts'
import type { Article, NewsTables } from './tables.ts'

/**
 * What sets one board apart from the others. The operations below are written once and get their
 * board as an argument.
 */
interface Board {
  /** The name used in its paths, permission and notices. */
  name: 'Notice' | 'Check' | 'Circle' | 'Safety'
  /**
   * Bureau notices are left out by type, so no board can add, change or delete them. The Notice
   * board merely shows them.
   */
  table: Exclude<keyof NewsTables, 'bureauNotices'>
  menu: number
  /** Whether families and visitors can read it. */
  isPublic: boolean
}

const BOARDS: Board[] = [
  { name: 'Notice', table: 'announcements', menu: MENUS.notice, isPublic: true },
  { name: 'Check', table: 'checks', menu: MENUS.check, isPublic: false },
  { name: 'Circle', table: 'posts', menu: MENUS.circle, isPublic: true },
  { name: 'Safety', table: 'safety', menu: MENUS.safety, isPublic: false },
]

/**
 * An open article needs no member at all; any other needs an employee of its school or of a bureau
 * above.
 */
const mayRead = (school: School, member: Member | undefined, { open, school_id }: Article) =>
  open || isInsider(school, member, school_id)

/** Notices of the bureaus above, which a school sees among its own. */
function fromAbove({ name }: Board, { school, member }: OpenCall): Article[] {
  // isInScope does the choosing, so a visitor or a parent gets an empty list here.
  return name === 'Notice'
    ? school.news.bureauNotices.filter((notice) => isInScope(school, member, notice))
    : []
}

function readable({ table }: Board, { school, member }: OpenCall): Article[] {
  return school.news[table].filter((article) => mayRead(school, member, article))
}

function viewOf({ name }: Board, school: School, article: Article) {
  const view = articleView(school, article)
  // The circle's posts carry their time as `timestamp` and name their author. The name is empty if
  // the author is no longer a member.
  if (name !== 'Circle') return view
  const { create_time: timestamp, ...post } = view
  return { ...post, timestamp, mem_name: memberById(school, post.mem_id)?.name ?? '' }
}

function index(board: Board, call: OpenCall) {
  const { params, school, member } = call
  const unit = whole(params.schoolid)
  // Without this check, an outsider on a closed board would get an empty page instead of a
  // refusal.
  if (!board.isPublic && !isInsider(school, member, unit)) refuse('没有权限查看')
  // Notices from above join the list when members look at their own school. Asking for another
  // school shows that school's articles alone.
  const all = [
    ...readable(board, call).filter(({ school_id }) => school_id === unit),
    ...(member?.school_id === unit ? fromAbove(board, call) : []),
  ]
  const isCalendar = whole(params.typegroup) === GROUPS.calendar
  const { rows, total } = latest(
    isCalendar ? all.filter((article) => isCalendarEntry(school, article)) : all,
    params,
  )
  return { rows: rows.map((article) => viewOf(board, school, article)), total }
}

/**
 * There is no check of the board or the school here, because the search covers just what the
 * caller can read. An article that is closed to the caller is treated like one that doesn't exist.
 */
function view(board: Board, call: OpenCall) {
  return viewOf(
    board,
    call.school,
    found([...readable(board, call), ...fromAbove(board, call)], call.params.id),
  )
}

/**
 * Types and sources share one table and are told apart by their group. The type must be one of
 * this board's: 31 is a notice type, so Safety refuses it. A board without types stores 0. A
 * source is optional, and 0 stands for none, but any other number must be among the board's
 * sources.
 */
function fieldsOf({ menu }: Board, { params, school }: Call) {
  const entries = school.datatypes.filter(({ menu_id }) => menu_id === menu)
  const types = entries.filter(({ typegroup }) => typegroup !== GROUPS.sources)
  const sources = entries.filter(({ typegroup }) => typegroup === GROUPS.sources)
  return {
    ...writtenFields(params),
    type_id: types.length ? found(types, params.type_id, '类型不能为空').id : 0,
    upfrom: whole(params.upfrom) && found(sources, params.upfrom, '上级来源不存在').id,
  }
}

/**
 * Two hurdles: the article must be readable for the member, and its `mem_code` must be the
 * member's own.
 */
const own = (board: Board, call: Call, id: unknown) =>
  mine(found(readable(board, call), id), 'mem_code', call.member)

function report(board: Board, call: Call, article: Article, msg: string) {
  const { id, school_id, open } = article
  // Anybody can read an open article, but the announcement goes to members of its own school and
  // to insiders, not to every school's families.
  const isReader = (member: Member) =>
    (open && member.school_id === school_id) || isInsider(call.school, member, school_id)
  tellReaders(call, board.name, id, isReader)
  // The id goes back to the client, which needs it to open, change or delete a new article.
  return new Done(msg, id)
}

function operationsOf(board: Board): Family {
  const { name, table, isPublic } = board
  // The `anyone` form admits callers who aren't signed in. A bare function needs a member, so
  // closed boards are registered that way.
  const reading = (answer: (board: Board, call: OpenCall) => unknown): Operation =>
    isPublic ? { anyone: (call) => answer(board, call) } : (call) => answer(board, call)
  return {
    [`GET /Electronic.${name}/index`]: reading(index),
    [`GET /Electronic.${name}/view`]: reading(view),

    [`POST /Electronic.${name}/add`]: (call: Call) => {
      const { member, school } = call
      // The permission is named after the board in lower case, for example
      // `electronic.notice/add`. Changing and deleting depend on authorship instead.
      if (!member.nodes.includes(`electronic.${name.toLowerCase()}/add`)) refuse('没有发布权限')
      // The order matters: the checked type and source replace the zeros of the blank article, and
      // `open` comes last so that the board decides who can read.
      const article = { ...blankArticle(call, nextId(school)), ...fieldsOf(board, call), open: isPublic }
      school.news[table].push(article)
      return report(board, call, article, '发布成功')
    },

    // Both arguments are worked out before Object.assign runs, so a refused field leaves the
    // stored article as it was. Author and creation time aren't among the written fields and stay.
    [`POST /Electronic.${name}/update`]: (call: Call) =>
      report(board, call, Object.assign(own(board, call, call.params.id), fieldsOf(board, call)), '修改成功'),

    [`POST /Electronic.${name}/delete`]: (call: Call) => {
      // The parameter is called `ids`, but it is looked up as the id of a single article.
      const article = own(board, call, call.params.ids)
      removeRow(call.school.news[table], article)
      // The article has left the table by now, but `report` works from the object itself, so its
      // readers still learn which id is gone.
      return report(board, call, article, '删除成功')
    },
  }
}

/**
 * One family of five operations for each board, in the order of BOARDS.
 */
export const boards = BOARDS.map(operationsOf)
