import { DAY, HOUR, startOfDay } from '../../core/index.ts'

/** An hour of a past day, so that records are from working hours, whenever the demo is started. */
export function pastHour(now: number, daysAgo: number, hour: number): number {
  return startOfDay(now) - daysAgo * DAY + Math.round(hour * HOUR)
}
