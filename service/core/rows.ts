import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'
import { list, records, text, whole } from './fields.ts'
import type { Fields } from './fields.ts'
import { refuse } from './operation.ts'

const NOT_FOUND = '记录不存在'

/** A new id that no table has used. Ids in seeds are below 10,000. */
export function nextId(school: Pick<School, 'lastId'>): number {
  return ++school.lastId
}

/** The requested page, by `page` and `limit`. Without a limit, it returns all rows. */
export function pageOf<Row>(rows: Row[], params: Fields) {
  const limit = whole(params.limit)
  if (limit <= 0) return { rows, total: rows.length }
  const first = (Math.max(whole(params.page), 1) - 1) * limit
  return { rows: rows.slice(first, first + limit), total: rows.length }
}

/** Whether a comma list contains the value. An empty filter accepts everything. */
export function passes(filter: unknown, value: string | number): boolean {
  const wanted = list(filter)
  return !wanted.length || wanted.includes(String(value))
}

/**
 * A page of a list with tabs. `field` is the name of the filter, both in the request and in the entries of its `tabs`.
 * If the request has the id of a row as `msgid`, it gets the tab with that row: `msgidstatus` is the tab's value, and
 * `msgidable` is 0 if the row no longer exists. The third argument of `isInTab` is the tab, for further filters.
 *
 *     pageOfTab(rows, params, 'status', (row, filter) => passes(filter, row.status))
 */
export function pageOfTab<Row extends { id: number }>(
  rows: Row[],
  params: Fields,
  field: string,
  isInTab: (row: Row, filter: string, tab: Fields) => boolean,
) {
  const page = (tab: Fields) =>
    pageOf(
      rows.filter((row) => isInTab(row, text(tab[field]), tab)),
      params,
    )
  if (!whole(params.msgid)) return page(params)
  const linked = rows.find(({ id }) => id === whole(params.msgid))
  const tab = linked && records(params.tabs).find((tab) => isInTab(linked, text(tab[field]), tab))
  return { ...page(tab ?? params), msgidable: linked ? 1 : 0, msgidstatus: whole(tab?.value) }
}

/** The row with this id; otherwise a refusal. */
export function found<Row extends { id: number }>(rows: Row[], id: unknown, message = NOT_FOUND): Row {
  return rows.find((row) => row.id === whole(id)) ?? refuse(message)
}

/** The rows of the member's school. Members without a school only see their own. */
export function ofMySchool<Row extends { school_id: number }>(rows: Row[], member: Member): Row[] {
  if (!member.school_id) return rows.filter((row) => names(row, member))
  return rows.filter(({ school_id }) => school_id === member.school_id)
}

const names = (row: Fields, { uniquecode, mem_id }: Member) =>
  Object.values(row).includes(uniquecode) || [row.mem_id, row.memid].includes(mem_id)

/** The row with this id, if it belongs to the member's school. Others are refused as if they didn't exist. */
export function foundInMySchool<Row extends { id: number; school_id: number }>(
  rows: Row[],
  id: unknown,
  member: Member,
  message = NOT_FOUND,
): Row {
  return found(ofMySchool(rows, member), id, message)
}

/** Returns the row if it belongs to the member, by the code or id in the field `owner`; otherwise a refusal. */
export function mine<Row>(row: Row, owner: keyof Row, member: Member, message = '只能操作自己的记录'): Row {
  return [member.uniquecode, String(member.mem_id)].includes(text(row[owner])) ? row : refuse(message)
}

export function removeRow<Row>(rows: Row[], row: Row) {
  const index = rows.indexOf(row)
  if (index >= 0) rows.splice(index, 1)
}

/** The text for an id in `GRADES`, `SUBJECTS` and similar lists; '' if it isn't known. */
export function textOf<Id>(entries: readonly { value: Id; text: string }[], id: Id): string {
  return entries.find(({ value }) => value === id)?.text ?? ''
}
