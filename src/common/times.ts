/** Formats a record's times. A missing one gives '', where `date` would give today. */
import { date } from '@/lib/time'
import { empty } from '@/lib/utils'

export const timeText = (time: unknown, format = 'yy-mm-dd'): string =>
  empty(time) ? '' : date(format, time)

export const minuteText = (time: unknown): string => timeText(time, 'yy-mm-dd hh:ii')
