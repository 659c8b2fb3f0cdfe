import type { Flag, Period, Place, Rule } from '@/common/clock-in'
import { timeText } from '@/common/times'
import { toChinese } from '@/lib/str'
import { split } from '@/lib/text'
import { date, getUnix, isdatestr, isstamp } from '@/lib/time'
import { empty } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { getName } from './contacts'

export const WEEKDAYS = ['一', '二', '三', '四', '五', '六', '日']
export const POLYGON = '多边形电子围栏'
const NAMES_SHOWN = 3

/** Formats weekdays: "1,2,3,5" becomes "周一至周三、周五". */
export function formatDayChina(weektime?: string): string {
  const runs: number[][] = []
  for (const day of split(weektime).filter(Boolean).map(Number)) {
    const run = runs[runs.length - 1]
    if (run && run[run.length - 1] === day - 1) run.push(day)
    else runs.push([day])
  }
  return runs
    .map((run) => run.map((day) => `周${WEEKDAYS[day - 1]}`))
    .flatMap((names) => (names.length > 2 ? `${names[0]}至${names[names.length - 1]}` : names))
    .join('、')
}

export const isPolygon = (place: Place) => Boolean(place.points?.length)

export function nameParts({ name = '' }: Place): { title: string; address: string } {
  const [title, address = ''] = name.split(',')
  return { title, address }
}

export function getLocation(places: Place[], withRange = true): string {
  const circleText = (place: Place) =>
    nameParts(place).title + (withRange ? `(打卡范围:${place.range}米)` : '')
  return [...new Set(places.map((place) => (isPolygon(place) ? POLYGON : circleText(place))))].join(',')
}

export const periodsText = (times: Period[], separator: string) =>
  times.map(({ ontime, downtime }) => `${ontime}-${downtime}`).join(separator)

/** The times of a period as two texts, so that the line can only be broken between them. */
export const windowsText = ({ onstart, onend, downstart, downend }: Period) => [
  `(上班可打卡时间${onstart}-${onend}、`,
  `下班可打卡时间${downstart}-${downend})`,
]

export const cycleText = (period: Loose) => (Number(period) === 2 ? '两' : toChinese(Number(period) || 1))
export const photoText = (photoable: Flag) => (empty(photoable) ? '否' : '是')
export const offDutyText = (downlocation: Flag) => (empty(downlocation) ? '不限制位置' : '位置范围内')

export function getNodate(nodate: string): string {
  return split(nodate)
    .filter((item) => isdatestr(item) || isstamp(item))
    .map((time) => timeText(time))
    .join(',')
}

export function memberText(mems: string): string {
  if (!mems || !state.vuex_contact.mems?.length) return ''
  const codes = split(mems)
  return codes.slice(0, NAMES_SHOWN).map(getName).join(',') + (codes.length > NAMES_SHOWN ? '…' : '')
}

/** The state of a rule. Its last day is included. */
export function ruleStatus({ starttime, endtime }: Pick<Rule, 'starttime' | 'endtime'>) {
  if (!empty(starttime) && getUnix() < getUnix(starttime)) return { text: '未开始', color: '#808080' }
  if (!empty(endtime) && date('yy-mm-dd') > timeText(endtime)) return { text: '已失效', color: '#ff5733' }
  return { text: '使用中', color: '#43cf7c' }
}
