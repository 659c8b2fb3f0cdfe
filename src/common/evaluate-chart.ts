/** The live chart of a sports test, with one value a second for each series. */
import { format } from '@/lib/time/duration'

export type Point = [second: number, value: number]

export interface LiveChart {
  /** The values of each series, from second 1 on, without gaps. */
  series: number[][]
  /** The range of seconds shown. */
  window: [from: number, to: number]
}

export const minutesAndSeconds = (seconds = 0): string => format(seconds, 'mm:ss')

export const emptyChart = (window: number): LiveChart => ({ series: [], window: [0, window] })

export function isChartRepart([second]: Point, series: number, chart?: LiveChart): boolean {
  return second >= 1 && second <= (chart?.series[series]?.length ?? 0)
}

/**
 * Adds a point, and fills in the seconds that are missing before it; a point that is there already changes nothing. The
 * arrays are extended in place, so that a sample costs no more after an hour than at the start.
 */
export function withPoint(
  chart: LiveChart,
  point: Point,
  now: number,
  series: number,
  window: number,
): LiveChart {
  if (!now || isChartRepart(point, series, chart)) return chart
  const [second, value] = point
  const values = (chart.series[series] ??= [])
  const last = values[values.length - 1] ?? 0
  const gap = second - values.length
  const step = Math.ceil((value - last) / gap)
  for (let filled = 1; filled < gap; filled++) values.push(last + filled * step)
  values.push(value)
  return { series: chart.series, window: [Math.max(0, now - window), Math.max(window, now)] }
}
