/** The heart rates of a test, and the values calculated from them. */
import type { Targets } from './targets'

export type Alert = 'lowHeart' | 'highHeart'

/** Where the three parts of the zone bar end, in percent. */
export const oxygenArr = [33.32, 66.67, 100]

/** An alert sounds for every tenth heart rate above the zone, and for every tenth below. */
const ALERT_EVERY = 10

/** Whether a heart rate is possible. Straps without skin contact send impossible values. */
export const isPlausible = (rate: number): boolean => rate > 30 && rate < 220

export const isInZoneSegment = (position: number): boolean =>
  position > oxygenArr[0] && position <= oxygenArr[1]

/** Whether the target is reached. The same for a running test, a stored one and its report. */
export const isPassed = (percent: number): boolean => percent > 60

export function verdictOf(percent: number): { text: string; color: string } {
  if (!isPassed(percent)) return { text: '', color: 'var(--bad)' }
  return percent >= 90 ? { text: '优秀', color: 'var(--accent)' } : { text: '达标', color: 'var(--good)' }
}

export class Samples {
  /** The lines for the data file. */
  readonly heartRecords: string[] = []
  heartData?: { val: number; avg: number; max: number }
  /** How many seconds the heart rate was in the zone. */
  timeRate = 0
  percent = 0
  /** The position of the last heart rate on the zone bar, in percent. */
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

  /** Adds a heart rate, with `isRecorded` also to the data file. Returns the alert to play, if any. */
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

  /** The position on the zone bar. The bar is three times as wide as the zone, which is in its centre. */
  private positionOf(val: number): number {
    const width = this.high - this.low
    const position = Math.round(((val - this.low + width) * 10000) / (3 * width)) / 100
    return Math.min(Math.max(position, 0), 100)
  }
}
