/*
 * Handles requests about repair reports: listing, filing, editing or rating, withdrawing, and
 * processing by staff. The POST handlers check the request first, then change the shared
 * `school.repair.reports`, then bring messages up to date and announce the change. A refusal ends
 * the request before the first write, so the stored reports stay as they were. Messages go to
 * chosen people and can stay pending until settled; announcements go to the repair staff and the
 * reporter on each change.
 */
import {
  announce,
  Done,
  found,
  foundInMySchool,
  homeSchool,
  memberById,
  mine,
  nextId,
  notify,
  ofMySchool,
  pageOfTab,
  passes,
  refuse,
  removeRow,
  settleLinks,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import {
  isDispatcher,
  isRepairStaff,
  repairStaff,
  reportView,
  STATUS,
  UNHANDLED,
  workerList,
} from './reports.ts'
import type { Report } from './reports.ts'

const LIST_PAGE = '/pages_work/repair/repair'
const NOT_FOUND = '报修不存在'
const LAST_TYPE = 6

export const logisticRepair: Family = {
  'GET /Logistic.Repair/index': (call) => {
    const { params, member, school } = call
    const visible = visibleReports(call)
    // Counts come from the visible reports before the search fields apply, so a search for one
    // location leaves the tab numbers unchanged.
    const count = (statuses: string) => visible.filter(({ status }) => passes(statuses, status)).length
    const rows = visible.map((report) => reportView(school, report))
    return {
      ...pageOfTab(
        rows,
        params,
        'status',
        (row, statuses) => passes(statuses, row.status) && matches(row, params),
      ),
      nodeal: count('0,1'),
      dealing: count('2'),
      dealed: count('3'),
      look: Number(isDispatcher(member)),
      repair: Number(isRepairStaff(school, member)),
      repairmem: workerList(school, member.school_id),
    }
  },

  'POST /Logistic.Repair/add': (call) => {
    const { params, member, school } = call
    const school_id = homeSchool(school, member) || refuse('还没有加入学校')
    // `fault` passes on just type, location and content, so a status or worker sent with the form
    // has no effect and the report starts unhandled.
    const report = {
      ...fault(params),
      ...UNHANDLED,
      id: nextId(school),
      school_id,
      mem_id: member.mem_id,
      create_time: school.clock.now(),
    }
    // At the front, because the table is kept newest first.
    school.repair.reports.unshift(report)
    const dispatchers = repairStaff(school, school_id).filter(isDispatcher)
    sendMessage(
      call,
      dispatchers.map(({ mem_id }) => mem_id),
      '报修待处理',
      report,
      'add',
    )
    announceChange(call, report, 'add')
    return new Done('报修成功', reportView(school, report))
  },

  // The reporter can change an open report, or rate a finished one.
  'POST /Logistic.Repair/update': (call) => {
    const { params, school } = call
    const report = ownReport(call, params.id)
    // A nonzero `evaluate` makes this a rating, even one out of range: 6 goes to `rating` and is
    // refused there, not treated as an edit.
    const isRating = whole(params.evaluate) !== 0
    Object.assign(report, isRating ? rating(report, params) : change(report, params))
    // A rating closes the matter, so the reporter's pending "finished" message goes. An edit keeps
    // the dispatchers' message, as the report still waits for them.
    if (isRating) settleLinks(call, linkTo(report))
    announceChange(call, report, 'update')
    return new Done(isRating ? '评价成功' : '修改成功', reportView(school, report))
  },

  'POST /Logistic.Repair/delete': (call) => {
    const report = ownReport(call, call.params.ids)
    // Statuses 0 and 1 can still be withdrawn; from 2 on, a worker is on the job.
    if (report.status >= STATUS.repairing) refuse('已开始维修，不可撤销')
    removeRow(call.school.repair.reports, report)
    settleLinks(call, linkTo(report))
    announceChange(call, report, 'delete')
    return new Done('撤销成功', report.id)
  },

  'POST /Logistic.Repair/updateRepair': (call) => {
    const { params, member, school } = call
    if (!isRepairStaff(school, member)) refuse('不是维修人员')
    const report = foundInMySchool(school.repair.reports, params.id, member, NOT_FOUND)
    // A copy, since `Object.assign` changes the stored report in place and the comparisons below
    // need the old status and worker.
    const before = { ...report }
    Object.assign(report, handling(call, report))
    // This block must run before the one for the worker: it settles the report's messages whatever
    // their `act`, which would include a fresh assignment.
    if (report.status !== before.status) {
      settleLinks(call, linkTo(report))
      const title = report.status === STATUS.repaired ? '报修已完成' : '报修已受理'
      sendMessage(call, [report.mem_id], title, report, 'updateRepair')
    }
    if (report.repaierid !== before.repaierid) {
      // Limited to "add", so the previous worker's assignment goes while the reporter's
      // "updateRepair" message stays.
      settleLinks(call, linkTo(report, 'add'))
      sendMessage(call, [report.repaierid], '报修已指派给您', report, 'add')
      const name = memberById(school, report.repaierid)?.name
      // On a first assignment the old id is 0, which stands for no worker, so nobody gets this.
      sendMessage(call, [before.repaierid], `报修已转给${name}`, report)
    }
    announceChange(call, report, 'updateRepair')
    // The missing status tells the app that the row no longer belongs to its tab.
    return new Done('操作成功', { ...reportView(school, report), status: undefined })
  },
}

/** The caller's own reports. With `flag` "look", workers also see open ones and their orders, and dispatchers all. */
function visibleReports({ params, member, school }: Call): Report[] {
  const looks = params.flag === 'look' && isRepairStaff(school, member)
  // Open means status 0 or 1. From 2 on, a worker sees just the orders assigned to them, besides
  // reports they filed.
  const isWork = ({ status, repaierid }: Report) =>
    isDispatcher(member) || status < STATUS.repairing || repaierid === member.mem_id
  return ofMySchool(school.repair.reports, member).filter(
    (report) => report.mem_id === member.mem_id || (looks && isWork(report)),
  )
}

/**
 * Fields combine with "and". An empty text field matches any row, since every string includes the
 * empty one. `repaier` is name plus mobile, so either finds the worker.
 */
function matches(row: ReturnType<typeof reportView>, params: Fields): boolean {
  return (
    passes(params.type, row.type) &&
    passes(params.evaluate, row.evaluate) &&
    passes(params.mobile, row.mobile) &&
    row.repaier.includes(text(params.repaier)) &&
    // The app also sends the name of a worker as `location`.
    [row.location, row.repaier].some((field) => field.includes(text(params.location)))
  )
}

/**
 * Looks within the caller's school first, then checks the reporter, so somebody else's report gets
 * a different refusal from a missing one.
 */
function ownReport({ member, school }: Call, id: unknown): Report {
  return mine(foundInMySchool(school.repair.reports, id, member, NOT_FOUND), 'mem_id', member)
}

/**
 * Validates the form for both filing and editing. Trimming comes before the check, so a location
 * of one space counts as empty.
 */
function fault(params: Fields) {
  const type = whole(params.type)
  if (type < 0 || type > LAST_TYPE) refuse('报修类型不存在')
  return {
    type,
    location: text(params.location).trim() || refuse('请输入报修地点'),
    content: text(params.content).trim() || refuse('请输入报修详情'),
  }
}

function change(report: Report, params: Fields): Partial<Report> {
  return report.status < STATUS.repairing ? fault(params) : refuse('已开始维修，不可修改')
}

function rating(report: Report, params: Fields): Partial<Report> {
  const evaluate = whole(params.evaluate)
  // Only status 3 can be rated. Status 4 already has stars and gets the "already rated" text;
  // lower statuses have 0 and get the other.
  if (report.status !== STATUS.repaired) refuse(report.evaluate ? '已经评价过了' : '未修理完的不可评价')
  if (evaluate < 1 || evaluate > 5) refuse('评价应为1到5个星')
  return { evaluate, status: STATUS.rated, content: text(params.content) || report.content }
}

/**
 * The next state of a report. It only moves by one step, and never back, so requests from an outdated list are refused.
 */
function handling({ params, member, school }: Call, report: Report): Partial<Report> {
  const status = whole(params.status)
  // From 0 or 1 the only choice is 2; from 2 it is 2 or 3; from 3 just 3. Repeating the current
  // status allows a change of worker or notes.
  const allowed = report.status < STATUS.repairing ? [STATUS.repairing] : [report.status, STATUS.repaired]
  if (report.status === STATUS.rated || !allowed.includes(status)) refuse('工单状态已变化，请刷新')
  // Must be on the school's worker list, so an id of 0 is refused and a handled order has a
  // worker.
  const worker = found(workerList(school, member.school_id), params.repaierid, '维修人员不存在')
  // Workers may take a free order or continue their own, and must name themselves; handing it to
  // somebody else is left to dispatchers.
  if (!isDispatcher(member)) {
    if (report.repaierid && report.repaierid !== member.mem_id)
      refuse(`此单已由${memberById(school, report.repaierid)?.name ?? '他人'}接取`)
    if (worker.id !== member.mem_id) refuse('没有派单权限')
  }
  // Empty `content` keeps the old description, but empty `info` clears the notes.
  return {
    status,
    repaierid: worker.id,
    info: text(params.info),
    content: text(params.content) || report.content,
  }
}

/** The link of the messages about a report, or only of those with this `act`. */
const linkTo = ({ id }: Report, act?: string) => ({
  url: LIST_PAGE,
  query: { msgid: id, ...(act && { act }) },
})

/**
 * Notifies everybody except the caller. `act` chooses the view with the report: "add" for staff, "updateRepair" for the
 * reporter. Without it, the message only opens the list, for those who no longer see the report.
 */
function sendMessage(call: Call, ids: number[], title: string, report: Report, act?: string) {
  // Leaving out the caller means a worker who takes an order gets no assignment message. Ids
  // without a member drop out.
  const receivers = ids
    .filter((id) => id !== call.member.mem_id)
    .flatMap((id) => memberById(call.school, id) ?? [])
  // The title doubles as the end of the sentence, so it has to read well after the location and
  // "的".
  notify(call, receivers, {
    title,
    content: `${report.location}的${title}。`,
    ...(act ? linkTo(report, act) : { url: LIST_PAGE }),
  })
}

/**
 * Carries no report data, just the kind of change. Works after a deletion too, as it needs only
 * the report object.
 */
function announceChange(call: Call, report: Report, action: string) {
  const reporter = memberById(call.school, report.mem_id)
  announce(call, repairStaff(call.school, report.school_id).concat(reporter ?? []), {
    type: 'Repair',
    action,
  })
}
