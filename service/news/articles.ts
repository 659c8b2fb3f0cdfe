// Shared by the school's boards and the bureaus' notices.
import {
  announce,
  calendar,
  hasPosition,
  isStaff,
  pageOf,
  refuse,
  schoolsBelow,
  text,
  unitOf,
  whole,
} from '../core/index.ts'
import type { Call, Fields, Member, School } from '../core/index.ts'
import { GROUPS } from './tables.ts'
import type { Article, BureauNotice } from './tables.ts'

/**
 * Position numbers that count as leading when a notice has the scope `leaders`.
 */
const LEADERS = [1, 8]

/**
 * Who reads a bureau's notice besides the bureau's own employees: with 0 nobody, with 1 those in
 * leading positions in the units below, with 2 all employees there.
 */
export const SCOPE = { bureau: 0, leaders: 1, staff: 2 }

/**
 * Guests, non-staff and accounts without a school don't count, nor does a caller who isn't signed
 * in. Both access checks below start with this, so they can be given an undefined member.
 */
const isEmployee = (member?: Member): member is Member =>
  Boolean(member && !member.guest && isStaff(member) && member.school_id)

/** Whether a member works at the school, or at a bureau above it. */
export function isInsider(school: School, member: Member | undefined, school_id: number): boolean {
  if (!isEmployee(member)) return false
  return (
    member.school_id === school_id ||
    schoolsBelow(school, member.school_id).some(({ id }) => id === school_id)
  )
}

/**
 * Climbs from the unit through its bureaus. With school 3 under bureau 2 under bureau 1,
 * isBelow(3, 1) goes from 3 to 2 and finds 1 above it. A unit isn't below itself, and the climb
 * ends with false at a unit that is unknown or has no bureau. The chain must not run in a circle.
 */
function isBelow(school: School, unit: number, bureau: number): boolean {
  const above = unitOf(school, unit)?.bureau
  return Boolean(above && (above === bureau || isBelow(school, above, bureau)))
}

export function isInScope(
  school: School,
  member: Member | undefined,
  { school_id, scope }: BureauNotice,
): boolean {
  if (!isEmployee(member)) return false
  if (member.school_id === school_id) return true
  // Any scope other than these two stays within the bureau that wrote the notice.
  const isMeant = scope === SCOPE.staff || (scope === SCOPE.leaders && hasPosition(member, ...LEADERS))
  return isMeant && isBelow(school, member.school_id, school_id)
}

const typeOf = (school: School, { type_id }: Article) => school.datatypes.find(({ id }) => id === type_id)

export const isCalendarEntry = (school: School, article: Article) =>
  typeOf(school, article)?.typegroup === GROUPS.calendar

/**
 * `open` is blanked because it serves the access checks, not the reader. A type or unit that can't
 * be found gives an empty name.
 */
export function articleView(school: School, article: Article) {
  return {
    ...article,
    open: undefined,
    name: typeOf(school, article)?.type ?? '',
    schoolname: unitOf(school, article.school_id)?.name ?? '',
  }
}

/**
 * Only one criterion applies: the month goes before the year, and the year before the title. An
 * empty title matches every article, so a request without criteria finds all.
 */
function isFound({ title, create_time }: Article, params: Fields): boolean {
  const { year, month } = calendar(create_time)
  if (text(params.yearmonth)) return params.yearmonth === `${year}-${month}`
  if (text(params.year)) return whole(params.year) === year
  return title.includes(text(params.title))
}

/** A page of the articles that match the search, newest first. */
export function latest<Row extends Article>(articles: Row[], params: Fields) {
  // The filter's copy is what gets sorted, not the stored table. Equal times are ordered by id,
  // which keeps rows from moving between pages.
  const found = articles.filter((article) => isFound(article, params))
  return pageOf(
    found.sort((a, b) => b.create_time - a.create_time || b.id - a.id),
    params,
  )
}

/** The fields that every editor sends. An update without `attach` doesn't change the files. */
export function writtenFields(params: Fields) {
  return {
    title: text(params.title).trim() || refuse('标题不可为空'),
    content: text(params.content).trim() || refuse('内容不能为空'),
    ...(params.attach !== undefined && { attach: text(params.attach) }),
  }
}

/** An empty article. Author and time come from the token and the clock, not from the request. */
export function blankArticle({ member, school }: Call, id: number) {
  const { school_id, mem_id, uniquecode: mem_code, level = 0 } = member
  // Callers spread the written fields over this, so a value here holds unless the editor sets it.
  // `open: false` keeps an article from the public unless the caller decides otherwise.
  const unset = { attach: '', departname: '', type_id: 0, upfrom: 0, open: false }
  return { id, school_id, mem_id, mem_code, level, create_time: school.clock.now(), ...unset }
}

/**
 * Sends the type and the id but no text, so a client has to fetch the article and passes the
 * access checks there.
 */
export function tellReaders(call: Call, type: string, id: number, mayRead: (member: Member) => boolean) {
  announce(call, call.school.members.filter(mayRead), { type, id })
}
