/**
 * Reads and writes `temperatureLog`: the first value, which may be empty, then reports "seconds|value", joined by ",".
 */
import type { FormRule } from '@/kit/forms/rules'
import { split } from '@/lib/text'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'

export type Report = [time: string, value: string]

interface Measured {
  temperature?: Loose
}

export const TEMPERATURE = /^(3\d|4[0-5])(\.\d)?$/
export const BAD_TEMPERATURE = '体温在30-45之间,可保留一位小数'
export const TEMPERATURE_RULES: FormRule[] = [{ pattern: TEMPERATURE, errorMessage: BAD_TEMPERATURE }]

/** The first value or, with `pairs`, the reports. */
export function getTemperatureArr(record: Measured): string
export function getTemperatureArr(record: Measured, pairs: true): Report[]
export function getTemperatureArr({ temperature }: Measured, pairs = false): string | Report[] {
  const items = split(temperature)
  if (!pairs) return items[0]?.includes('|') ? '' : (items[0] ?? '')
  return items
    .filter((item) => item.includes('|'))
    .map((item) => item.split('|'))
    .map(([time, value]): Report => [time, value])
}

const logOf = (first: string, reports: Report[]) => [first, ...reports.map((pair) => pair.join('|'))].join()

export function withReport({ temperature }: Measured, time: number, value: string): string {
  return `${toText(temperature)},${time}|${value}`
}

/** Removes a report. If there are two equal ones, only one is removed. */
export function withoutReport(record: Measured, [time, value]: Report): string {
  const reports = getTemperatureArr(record, true)
  const place = reports.findIndex((report) => report[0] === time && report[1] === value)
  return logOf(
    getTemperatureArr(record),
    reports.filter((_, index) => index !== place),
  )
}

export const withFirstValue = (record: Measured, value: string): string =>
  logOf(value, getTemperatureArr(record, true))
