/** The live chart of a sports test: one value a second and series. */
import { format } from '@/lib/time/duration'

export type Point = [second: number, value: number]

export interface LiveChart {
  /** Each series' values from second 1 on, without gaps. */
  series: number[][]
  /** The seconds in view. */
  window: [from: number, to: number]
}

export const minutesAndSeconds = (seconds = 0): string => format(seconds, 'mm:ss')

export const emptyChart = (window: number): LiveChart => ({ series: [], window: [0, window] })

export function isChartRepart([second]: Point, series: number, chart?: LiveChart): boolean {
  return second >= 1 && second <= (chart?.series[series]?.length ?? 0)
}

/**
 * The chart with the point added and the seconds before it filled in; the same chart when it takes no point. The
 * values grow in place, so that a sample costs no more after an hour than at the start.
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
