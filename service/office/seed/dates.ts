import { DAY, HOUR, startOfDay } from '../../core/index.ts'

/** An hour of a past day: people write at work, at whatever hour the demo starts. */
export function pastHour(now: number, daysAgo: number, hour: number): number {
  return startOfDay(now) - daysAgo * DAY + Math.round(hour * HOUR)
}
