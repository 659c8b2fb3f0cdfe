import { toPunch, toRule, type Punch, type Rule, type RuleRow } from '@/common/clock-in'
import { reportFailure } from '@/common/failure'
import { rowsIn } from '@/common/stored'
import type { ChartData } from '@/kit/chart/data'
import { api } from '@/lib/api'
import type { Paged } from '@/lib/http'
import { split } from '@/lib/text'
import { date } from '@/lib/time'
import type { Loose } from '@/store'
import {
  analyzeAttendance,
  countMissing,
  entry,
  pastDates,
  type AbsenceRecord,
  type Analysis,
  type MissingRecord,
  type WorkingDates,
} from './analysis'
import { datesOf, encode, PERIOD, type Span } from './period'
import { getDetailText, isOnLeave, punchesWith, STATUS } from './status'

/** Whose attendance is shown: the member's own, that of a team, or a team member's. */
export interface Scope {
  kind: 'own' | 'team' | 'member'
  uniquecode: string
  school_id?: Loose
}

interface Report extends Analysis {
  /** Whether loading has failed, so that neither "no task" nor "absent" can be shown. */
  hasFailed?: boolean
  rules: Rule[]
  clockinfoList: Punch[]
}

/** A member's entries in a list. They are passed to the page for corrections. */
export interface MemberRow {
  uniquecode: string
  length: number
  entries: Punch[] | MissingRecord[] | AbsenceRecord[]
}

export const TILES = [STATUS.late, STATUS.early, STATUS.absent, STATUS.missing, STATUS.out, STATUS.leave]
export const PIE_COLORS = ['#ff5733', '#ff8d1a', '#EE6666', '#c4c4c4', '#73C0DE', '#3CA272']
const RATE_COLOR = '#3778ff'

export const emptyReport = (): Report => ({
  rules: [],
  clockinfoList: [],
  missingRecords: [],
  absenceRecords: [],
})

/** Returns the report when the punches are loaded, and again when absences and missing punches are known. */
export async function* loadReport(scope: Scope, span: Span, refresh?: number): AsyncGenerator<Report> {
  const { kind, uniquecode, school_id } = scope
  const isTeam = kind === 'team'
  const { clocktime, starttime, endtime } = encode(span)
  const whose = isTeam ? { uniquecode } : { memcode: uniquecode }
  const ruleReply = await api.clockinIndex<Paged<RuleRow>>({ school_id, clocktime, ...whose })
  if (reportFailure(ruleReply)) return yield { ...emptyReport(), hasFailed: true }
  const rules = rowsIn(ruleReply.data?.rows).map(toRule)
  if (!rules.length) return yield emptyReport()

  const ruleAllId = rules.map(({ id }) => id).join(',')
  const query = { school_id, starttime, endtime, clockinid: ruleAllId, ...(refresh && { refresh }) }
  const punchReply = await api.clockinfoIndex<Paged<Punch>>(isTeam ? query : { ...query, uniquecode })
  if (reportFailure(punchReply)) return yield { ...emptyReport(), hasFailed: true }
  const clockinfoList = rowsIn(punchReply.data?.rows).map(toPunch)
  const report = { ...emptyReport(), rules, clockinfoList }
  yield report
  if (!isTeam && span.typeIndex === PERIOD.day) return

  const checkDate = await api.clockinGetClocktime<WorkingDates[]>({ ids: ruleAllId, clocktimes: clocktime })
  if (reportFailure(checkDate)) return yield { ...emptyReport(), hasFailed: true }
  if (!Array.isArray(checkDate.data)) return
  const ruleConfigs = isTeam ? rules : rules.map((rule) => ({ ...rule, mems: uniquecode }))
  const ruleDates = pastDates(checkDate.data, span.typeIndex === PERIOD.day)
  yield { ...report, ...analyzeAttendance(ruleDates, ruleConfigs, clockinfoList, kind === 'member') }
}

export function memberRows(report: Report, statusIndex: number): MemberRow[] {
  if (statusIndex === STATUS.absent)
    return report.absenceRecords.map((one) => ({
      uniquecode: one.uniquecode,
      length: one.dates.length,
      entries: [one],
    }))
  if (statusIndex === STATUS.missing)
    return report.missingRecords.map((one) => ({
      uniquecode: one.uniquecode,
      length: countMissing(one.data),
      entries: [one],
    }))
  const byMember = new Map<string, Punch[]>()
  for (const punch of punchesWith(report.clockinfoList, statusIndex))
    entry(byMember, punch.uniquecode, () => []).push(punch)
  return [...byMember].map(([uniquecode, entries]) => ({ uniquecode, length: entries.length, entries }))
}

/** A line for each punch, absent day or missing punch. */
export function ownRows(report: Report, statusIndex: number): { when: string; punch?: Punch }[] {
  if (statusIndex === STATUS.absent)
    return report.absenceRecords.flatMap(({ dates }) => dates.map((when) => ({ when })))
  if (statusIndex === STATUS.missing)
    return report.missingRecords
      .flatMap(({ data }) => data)
      .flatMap((day) => day.missing.map(({ clockinfo }) => ({ when: `${day.date} ${clockinfo}` })))
  return punchesWith(report.clockinfoList, statusIndex).map((punch) => ({
    when: `${date('mm-dd hh:ii', punch.clocktime)}(${punch.clockinfo})`,
    punch,
  }))
}

export const countOf = (report: Report, statusIndex: number) =>
  memberRows(report, statusIndex).reduce((sum, row) => sum + row.length, 0)

function rateChart(title: string, subtitle: string, part: number, whole: number, name?: string) {
  const data: ChartData = {
    series: [{ name, color: RATE_COLOR, data: part && whole ? (part / whole).toFixed(2) : 0 }],
  }
  return { title: part ? title : '-', subtitle, data }
}

const made = (punches: Punch[]) => punches.filter((punch) => !isOnLeave(punch))

/** How many days of the week or month have a punch. */
export function getArcData({ clockinfoList }: Report, span: Span) {
  const days = new Set(made(clockinfoList).map(({ clocktime }) => date('yy-mm-dd', clocktime))).size
  return rateChart(
    `${days}天`,
    span.typeIndex === PERIOD.week ? '本周出勤' : '本月出勤',
    days,
    datesOf(span).length,
  )
}

/** How many members have punched. Those with two rules count twice. */
export function getCircleData({ clockinfoList, rules }: Report) {
  const num = new Set(made(clockinfoList).map(({ uniquecode }) => uniquecode)).size
  const total = rules.flatMap(({ mems }) => split(mems)).length
  return rateChart(`${num}/${total}`, '打卡/全部', num, total, '打卡/全部')
}

export function getPieData(report: Report): ChartData {
  return {
    series: [{ data: TILES.map((index) => ({ name: getDetailText(index), value: countOf(report, index) })) }],
  }
}
