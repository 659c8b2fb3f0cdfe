/** The data for the two charts in a report. */
import { getFileContext } from '@/bluetooth/io'
import { minutesAndSeconds } from '@/common/evaluate-chart'
import type { ChartColor, ChartData } from '@/kit/chart/data'
import type { EvaluateRecord } from '@/store'
import { verdictOf } from './samples'

const IN_ZONE: ChartColor = ['#00cc66', '#f0fff8']
const OUT_OF_ZONE: ChartColor = ['#ff4444', '#fff0f0']
const SECONDS_IN_VIEW = 300

export function getArcData(qualifiedRate = 0): { data: ChartData; title: string; subtitle: string } {
  return {
    data: { series: [{ data: Math.round(qualifiedRate) / 100 }] },
    title: `${Math.trunc(qualifiedRate) || '-'}%`,
    subtitle: verdictOf(qualifiedRate).text || '未达标',
  }
}

/** The heart rates, one for each second; empty if the file is missing. */
export async function readHeartRates({ heartRatePath }: EvaluateRecord): Promise<number[]> {
  const lines = heartRatePath ? await getFileContext(heartRatePath, true).catch(() => []) : []
  return lines.map((line) => parseFloat(line) || 0)
}

/** The labels of the time axis: the first and last second, and regular steps that aren't too close to these. */
export function getGroupData(count: number, assessDuration: number): string[] {
  const step = assessDuration > 180 ? 30 : 10
  const last = count - 1
  return Array.from({ length: count }, (_, index) => {
    const isDue = index === 0 || index === last || (index + 1) % step === 0
    const hasRoom = (index === 0 || index >= step / 2) && (index === last || index + step / 2 <= last)
    return isDue && hasRoom ? minutesAndSeconds(index + 1) : ''
  })
}

export function getSeries(record: EvaluateRecord, values: number[]): ChartData {
  const { targetHeartRateLow: low = NaN, targetHeartRateHigh: high = NaN } = record
  const data = values.map((value) => ({
    value,
    color: value >= low && value <= high ? IN_ZONE : OUT_OF_ZONE,
  }))
  return { categories: getGroupData(values.length, record.assessDuration), series: [{ name: '心率', data }] }
}

/** The range shown initially, about five minutes. */
export function firstView(count: number, assessDuration: number): [from: number, to: number] {
  const percent = Math.min(Math.round((SECONDS_IN_VIEW * 100) / assessDuration), 100)
  return [0, Math.round(((count - 1) * percent) / 100)]
}
