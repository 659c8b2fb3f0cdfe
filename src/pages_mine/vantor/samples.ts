/** The heart rates of one test, and the figures that follow from them. */
import type { Targets } from './targets'

export type Alert = 'lowHeart' | 'highHeart'

/** Where the zone bar's three segments end, in percent. */
export const oxygenArr = [33.32, 66.67, 100]

/** An alert sounds with every tenth sample on its side of the zone. */
const ALERT_EVERY = 10

/** A strap without skin contact sends values that no heart has. */
export const isPlausible = (rate: number): boolean => rate > 30 && rate < 220

export const isInZoneSegment = (position: number): boolean =>
  position > oxygenArr[0] && position <= oxygenArr[1]

/** The same during the test, in the stored record and in its report. */
export const isPassed = (percent: number): boolean => percent > 60

export function verdictOf(percent: number): { text: string; color: string } {
  if (!isPassed(percent)) return { text: '', color: 'var(--bad)' }
  return percent >= 90 ? { text: '优秀', color: 'var(--accent)' } : { text: '达标', color: 'var(--good)' }
}

export class Samples {
  /** The lines of the data file. */
  readonly heartRecords: string[] = []
  heartData?: { val: number; avg: number; max: number }
  /** Seconds in the zone. */
  timeRate = 0
  percent = 0
  /** Of the last sample on the zone bar, in percent. */
  position?: number
  private lowTime = 0
  private highTime = 0
  private recorded = { sum: 0, max: 0 }
  private readonly low: number
  private readonly high: number
  private readonly targetSeconds: number

  constructor(targets: Targets = {}) {
    this.low = targets.targetHeartRateLow ?? 0
    this.high = targets.targetHeartRateHigh ?? 0
    this.targetSeconds = 60 * (targets.targetDuration ?? 0)
  }

  /** Counts a sample, with `isRecorded` for the data file too; gives the alert that is due. */
  take(val: number, isRecorded: boolean): Alert | undefined {
    const sum = this.recorded.sum + val
    const max = Math.max(this.recorded.max, val)
    const avg = Math.trunc(sum / (this.heartRecords.length + 1))
    this.heartData = { val, avg, max }
    if (isRecorded) {
      this.recorded = { sum, max }
      this.heartRecords.push(`${val},${avg},${max}`)
    }
    this.position = this.positionOf(val)
    if (val < this.low) return this.lowTime++ % ALERT_EVERY ? undefined : 'lowHeart'
    if (val > this.high) return this.highTime++ % ALERT_EVERY ? undefined : 'highHeart'
    if (this.timeRate <= this.targetSeconds) this.timeRate++
    this.percent = Math.min(Math.round((this.timeRate * 100) / this.targetSeconds), 100)
    return undefined
  }

  /** The bar is three zones wide, with the zone in its middle. */
  private positionOf(val: number): number {
    const width = this.high - this.low
    const position = Math.round(((val - this.low + width) * 10000) / (3 * width)) / 100
    return Math.min(Math.max(position, 0), 100)
  }
}
