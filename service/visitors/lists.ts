/*
 * Selects the visits a caller may see and shapes them into the home summary and the two tabbed
 * lists. `ownVisits` starts from the visitor's side and `receivedVisits` from the host's and the
 * gate's, and the lists only narrow these down. `awaits` decides what still needs action, for the
 * counts as well as the first approval tab.
 */
import { ofMySchool, pageOfTab, passes, startOfDay, text } from '../core/index.ts'
import type { Fields, Member, OpenCall, School } from '../core/index.ts'
import { isExpected, keepsGate, ownerOf, STATUS, visitRecord, visitRow } from './visits.ts'
import type { Visit } from './visits.ts'

/**
 * Stored visits have an owner, so a caller who can't be identified matches none.
 */
export function ownVisits(call: OpenCall): Visit[] {
  const caller = ownerOf(call)
  return call.school.visitors.visits.filter(({ owner }) => owner === caller)
}

/** The visits to a member. Gate keepers also see all visits that were decided. */
export function receivedVisits(school: School, member?: Member): Visit[] {
  // Without an account there is nobody to receive visits, whatever the request claims.
  if (!member) return []
  return ofMySchool(school.visitors.visits, member).filter(
    ({ receptcode, status }) =>
      receptcode === member.uniquecode || (keepsGate(member) && status !== STATUS.pending),
  )
}

/**
 * A pending visit passes for whoever asks, so apply this only to visits from `receivedVisits`,
 * which shows pending ones to their host alone.
 */
export const awaits = (member: Member | undefined, visit: Visit): boolean =>
  visit.status === STATUS.pending || Boolean(member && keepsGate(member) && isExpected(visit))

/** The approved visits from today on, the next one first. */
function upcoming(school: School, visits: Visit[]) {
  // `filter` makes a new array, so sorting leaves the stored order alone. Counting from the start
  // of the day keeps a 09:00 visit listed at 10:00.
  return visits
    .filter((visit) => isExpected(visit) && visit.start_time >= startOfDay(school.clock.now()))
    .sort((a, b) => a.start_time - b.start_time)
    .map((visit) => visitRow(school, visit))
}

export function homeSummary(call: OpenCall) {
  const { school, member } = call
  const received = receivedVisits(school, member)
  return {
    appoint: upcoming(school, ownVisits(call)),
    visit: upcoming(school, received),
    visitno: received.filter((visit) => awaits(member, visit)).length,
  }
}

function tabPage(
  { school, params }: OpenCall,
  visits: Visit[],
  isInTab: (visit: Visit, tab: Fields) => boolean,
) {
  const page = pageOfTab(visits, params, 'status', (visit, _, tab) => isInTab(visit, tab))
  // Only the visits of the chosen page are turned into rows.
  return { ...page, rows: page.rows.map((visit) => visitRow(school, visit)) }
}

export function approvalList(call: OpenCall) {
  const { school, member, params } = call
  const visits = receivedVisits(school, member)
  const isSought = ({ name, tel }: Visit) =>
    name.includes(text(params.name_s)) && tel.includes(text(params.tel))
  // The pending tab means "needs your action". After the host agrees, a visit moves to the decided
  // tab for the host but sits in the pending tab for the gate.
  const isInTab = (visit: Visit, { status, result }: Fields) =>
    text(status) === `${STATUS.pending}`
      ? awaits(member, visit)
      : passes(status, visit.status) && passes(result, visit.result)
  // `receptno` counts before searching, so typing a name doesn't change it.
  return {
    ...tabPage(call, visits, (visit, tab) => isInTab(visit, tab) && isSought(visit)),
    receptno: visits.filter((visit) => awaits(member, visit)).length,
  }
}

export function appointmentList(call: OpenCall) {
  const { school, params } = call
  const visits = ownVisits(call)
  const isSought = (visit: Visit) => {
    // A visit stores just the host's code, so the name and phone to search come from the record.
    const { recept, recepttel } = visitRecord(school, visit)
    return recept.includes(text(params.recept)) && recepttel.includes(text(params.recepttel))
  }
  return {
    ...tabPage(call, visits, (visit, { status }) => passes(status, visit.status) && isSought(visit)),
    visitno: visits.filter(isExpected).length,
  }
}
