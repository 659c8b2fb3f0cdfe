/*
 * Handles enrolment applications from entry to decision, and serves a school's enrolment notices.
 * Staff enter applications and can change their own while these are waiting or failed; holders of
 * the audit right see those of the whole school and decide them. Both sides work on the same rows
 * in school.enroll.applications, which are changed in place and hidden through is_show rather than
 * removed. A decision, or a withdrawal, also settles the earlier messages that link to the
 * application.
 */
import {
  Done,
  found,
  foundInMySchool,
  GRADES,
  isStaff,
  memberById,
  mine,
  nextId,
  notify,
  ofMySchool,
  pageOf,
  passes,
  refuse,
  settleLinks,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, Member, School } from '../core/index.ts'
import { STATUS, UNDECIDED } from './tables.ts'
import type { Applicant, Application } from './tables.ts'

/**
 * Completes the message sentence after the child's name: status 1 gives “程小满通过面试。”. A status added
 * to STATUS needs an entry here, or the message would contain “undefined”.
 */
const DECISIONS: Record<number, string> = {
  [STATUS.waiting]: '等待面试',
  [STATUS.passed]: '通过面试',
  [STATUS.failed]: '面试未过',
  [STATUS.paid]: '已交学费',
}

const GONE = '报名记录不存在'

const mayAudit = (member: Member) => member.nodes.includes('unit.enroll/verify')

/**
 * Builds the form from named parameters alone, so a status or mem_id sent along never reaches the
 * row. A type other than 2 becomes 1, and a kind of 0 becomes 1. The ID number is put in upper
 * case before the check, so a final “x” is accepted and compares equal to “X” in the duplicate
 * search.
 */
function applicantOf(params: Fields): Applicant {
  const field = (name: string) => text(params[name]).trim()
  const applicant = {
    type: whole(params.type) === 2 ? 2 : 1,
    kind: whole(params.kind) || 1,
    name: field('name'),
    idcard: field('idcard').toUpperCase(),
    grade_id: whole(params.grade_id),
    mobile: field('mobile'),
    province: field('province'),
    city: field('city'),
    district: field('district'),
    address: field('address'),
  }
  if (!applicant.name) refuse('姓名不能为空')
  if (!/^(\d{15}|\d{17}[\dX])$/.test(applicant.idcard)) refuse('身份证格式不正确')
  if (!GRADES.some(({ value }) => value === applicant.grade_id)) refuse('报名年级不能为空')
  if (!/^1[1-9]\d{9}$/.test(applicant.mobile)) refuse('手机号格式不正确')
  return applicant
}

/**
 * Looks at visible applications in the caller's school, so a withdrawn one doesn't block a new
 * entry. The own row is skipped by identity: pass the stored object, not a copy, or it would count
 * as its own duplicate.
 */
function refuseDuplicate({ school, member }: Call, idcard: string, own?: Application) {
  const others = ofMySchool(school.enroll.applications, member).filter((row) => row !== own && row.is_show)
  if (others.some((row) => row.idcard === idcard)) refuse('该身份证已报名')
}

/** The caller's application, if it can still be changed: the child must not have a place yet. */
function changeable({ school, member }: Call, id: unknown): Application {
  // Withdrawn rows get through too, since is_show isn't checked here; reAdd depends on that.
  const row = mine(found(school.enroll.applications, id, GONE), 'mem_id', member)
  return [STATUS.waiting, STATUS.failed].includes(row.status) ? row : refuse('已通过面试的报名不可更改')
}

const viewOf = (school: School, row: Application) => ({
  ...row,
  memname: memberById(school, row.mem_id)?.name ?? '',
  auditname: memberById(school, row.audit_id)?.name ?? '',
})

function listed({ params, school, member }: Call): Application[] {
  // Without check=1 the caller sees just their own rows and mem_ids is ignored. With it, the audit
  // right is required and mem_ids narrows the school's rows.
  const isAudit = whole(params.check) === 1
  if (isAudit && !mayAudit(member)) refuse('无权审核报名')
  // An empty search matches every row, because every string includes the empty string.
  const search = text(params.search).trim()
  return ofMySchool(school.enroll.applications, member).filter(
    (row) =>
      (isAudit ? passes(params.mem_ids, row.mem_id) : row.mem_id === member.mem_id) &&
      row.is_show === whole(params.is_show, 1) &&
      passes(params.status, row.status) &&
      passes(params.type, row.type) &&
      passes(params.grade_id, row.grade_id) &&
      (row.name.includes(search) || row.mobile.includes(search)),
  )
}

const linkTo = ({ id }: Application) => ({ url: '/pages_tool/enroll/enroll', query: { msgid: id } })

/** Notifies the person who submitted the application. Only the message about the latest decision stays unread. */
function tellDecision(call: Call, row: Application) {
  const { mem_id, name, status } = row
  // Auditors who decide an application they entered themselves get no message, but the older ones
  // are still settled.
  const enterer = mem_id === call.member.mem_id ? undefined : memberById(call.school, mem_id)
  // Must run before notify: the new message carries the same link and would otherwise be settled
  // as well.
  settleLinks(call, linkTo(row))
  notify(call, enterer ? [enterer] : [], {
    title: '报名审核',
    content: `${name}${DECISIONS[status]}。`,
    ...linkTo(row),
  })
}

export const applications: Family = {
  'GET /Unit.Enroll/index': (call) => {
    const { params, school, member } = call
    // Counted apart from listed, so the number of waiting applications doesn't change with the
    // caller's filters or page.
    const waiting = ofMySchool(school.enroll.applications, member).filter(
      ({ status, is_show }) => is_show && status === STATUS.waiting,
    )
    // With no enrolment window for the school, period is undefined and so is times.
    const [period] = ofMySchool(school.classTools.enrollWindows, member)
    return {
      ...pageOf(
        listed(call).map((row) => viewOf(school, row)),
        params,
      ),
      audit: Number(mayAudit(member)),
      auditnum: mayAudit(member) ? waiting.length : 0,
      gradeArr: Object.fromEntries(
        GRADES.map(({ value, text }) => [value, { grade_id: value, grade_name: text }]),
      ),
      times: period && { enrollstart: period.enrollstart, enrollend: period.enrollend },
    }
  },

  'POST /Unit.Enroll/add': (call) => {
    const { params, school, member } = call
    // The row is stored under the member's school_id, so staff without a school are refused as
    // well.
    if (!isStaff(member) || !member.school_id) refuse('只有本校教职工可以登记报名')
    const applicant = applicantOf(params)
    refuseDuplicate(call, applicant.idcard)
    const { school_id, mem_id } = member
    const row = {
      id: nextId(school),
      school_id,
      mem_id,
      create_time: school.clock.now(),
      ...applicant,
      ...UNDECIDED,
    }
    // Added at the front because listed doesn't sort: the table itself has to stay newest first.
    school.enroll.applications.unshift(row)
    return new Done('报名成功', viewOf(school, row))
  },

  'POST /Unit.Enroll/update': (call) => {
    const row = changeable(call, call.params.id)
    const applicant = applicantOf(call.params)
    refuseDuplicate(call, applicant.idcard, row)
    // Form and duplicate checks have both passed by now, so a refused update leaves the stored row
    // untouched. All ten form fields are replaced, so the caller has to send the complete form.
    return new Done('修改成功', viewOf(call.school, Object.assign(row, applicant)))
  },

  'POST /Unit.Enroll/delete': (call) => {
    const row = changeable(call, call.params.ids)
    row.is_show = 0
    settleLinks(call, linkTo(row))
    return new Done('撤销成功', 1)
  },

  'POST /Unit.Enroll/reAdd': (call) => {
    const row = changeable(call, call.params.ids)
    if (row.is_show) refuse('该报名未撤销')
    // Checked again because the child may have been entered anew while this application was
    // hidden.
    refuseDuplicate(call, row.idcard, row)
    // Makes the row visible and also wipes an earlier decision: a failed application, status 3,
    // returns as 0 with no auditor. Its id and create_time stay.
    Object.assign(row, UNDECIDED)
    return new Done('已重新报名', 1)
  },

  'POST /Unit.Enroll/verify': (call) => {
    const { params, school, member } = call
    if (!mayAudit(member)) refuse('无权审核报名')
    const row = foundInMySchool(school.enroll.applications, params.id, member, GONE)
    // The fallback of -1 is no valid status. A fallback of 0 would let a request without a status
    // pass as “waiting”.
    const status = whole(params.status, -1)
    if (!row.is_show) refuse('该报名已撤销')
    if (!Object.values(STATUS).includes(status)) refuse('状态不正确')
    Object.assign(row, { status, audit_id: member.mem_id, audit_time: school.clock.now() })
    tellDecision(call, row)
    return new Done('审核成功', 1)
  },
}

export const notices: Family = {
  'GET /Unit.Enroll/getEnrollNotice': ({ params, school, member }) =>
    pageOf(
      ofMySchool(school.enroll.notices, member).map(({ id, title, create_time }) => ({
        id,
        title,
        create_time,
      })),
      params,
    ),

  'GET /Unit.Enroll/getNoticeDetail': ({ params, school, member }) =>
    foundInMySchool(school.enroll.notices, params.id, member, '公告不存在'),
}
