import { toText } from '@/lib/utils'
import type { Handover } from './marks'
import {
  getDelay,
  isGraded,
  isWaiting,
  levelOf,
  picturesIn,
  timeOf,
  WORK,
  type Counts,
  type TaskClass,
  type Work,
} from './record'

export const TAB = { waiting: 0, missing: 1, graded: 2 }

export const timeArr = ['延长24小时', '延长48小时', '自定义时间']

export const sortArr = ['时间倒序', '时间正序'].map((text, value) => ({ value, text }))

type Test = (work: Work, endtime: unknown) => boolean

const hasLevel = (level: number) => (work: Work) => levelOf(work) === level
const FOR_BOTH: [string, Test][] = [
  ['全部', () => true],
  ['补交', getDelay],
]

/** Which submissions belong to each tab. */
const FILTERS: Map<string, Test>[] = [
  new Map([...FOR_BOTH, ['已订正', ({ status }) => status === WORK.corrected]]),
  new Map(),
  new Map([
    ...FOR_BOTH,
    ['已点赞', ({ praise }) => praise > 0],
    ['未点赞', ({ praise }) => !praise],
    ['优秀', hasLevel(3)],
    ['良好', hasLevel(2)],
    ['中等', hasLevel(1)],
    ['不合格', hasLevel(0)],
  ]),
]

export const NO_FILTER = '全部'

export const filtersOf = (tab: number): string[] => [...FILTERS[tab].keys()]

export function tabOf(work: Work): number {
  if (isGraded(work)) return TAB.graded
  return isWaiting(work) ? TAB.waiting : TAB.missing
}

/** The rows to show. A search includes all tabs. Missing submissions are listed completely, without a search bar. */
export function getDataIndex(
  rows: Work[],
  view: { tab: number; filter: string; search: string; endtime: unknown },
): Work[] {
  if (view.search && view.tab !== TAB.missing)
    return rows.filter(({ username }) => username?.includes(view.search))
  const passes = FILTERS[view.tab].get(view.filter)
  return rows.filter((work) => tabOf(work) === view.tab && (passes?.(work, view.endtime) ?? true))
}

export function sortedRows(rows: Work[], isAscending: boolean): Work[] {
  return [...rows].sort((a, b) => (timeOf(a.create_time) - timeOf(b.create_time)) * (isAscending ? 1 : -1))
}

/** The tab to show: if it is empty, the next one that isn't, or the last one. */
export function advancedTab(tab: number, counts: Counts): number {
  return tab < TAB.graded && !counts[tab] ? advancedTab(tab + 1, counts) : tab
}

/** Each class with its number of students, so that the service can tell when everybody was graded. */
export function endidsOf(classes: TaskClass[]): string {
  const items = classes.map(({ id, stunum }) =>
    Number(id) && Number(stunum) ? `${id}|${toText(stunum)}` : '',
  )
  return items.some(Boolean) ? items.join() : ''
}

export function goEditable(work: Work): boolean {
  return (
    Boolean(work.username) &&
    tabOf(work) !== TAB.missing &&
    picturesIn([...work.annexlist, ...work.annexlist1]).length > 0
  )
}

/** All students of the tab who have submitted pictures, regardless of search and filter. */
export function markingList(rows: Work[], tab: number): Handover[] {
  return rows
    .filter((work) => tabOf(work) === tab && goEditable(work))
    .map(
      ({
        id,
        stuid,
        username,
        homeworkid,
        status,
        level,
        review,
        repulse,
        checkes,
        classid,
        gradeid,
        school_id,
        ...files
      }) => ({
        ...{
          id,
          stuid,
          username,
          homeworkid,
          status,
          level,
          review,
          repulse,
          checkes,
          classid,
          gradeid,
          school_id,
        },
        annexlist: picturesIn(files.annexlist),
        annexlist1: picturesIn(files.annexlist1),
      }),
    )
}
