/*
 * Feeds made-up heart rates, one per second, through the app's sample and chart code in Node, for
 * 61 minutes in each round. Each round starts with empty samples and an empty chart, so the sixth
 * and the last minute differ in how much came before them.
 */
import { createServer } from 'vite'
import { median, type Figure } from './figure.ts'

const BLOCK = 60
const ROUNDS = 101
const TARGETS = { targetHeartRateLow: 100, targetHeartRateHigh: 150, targetDuration: 60 }

/** Whether processing a heart-rate sample (figures, line and chart point) becomes slower as a test goes on. */
export default async function heartSamples(): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { middlewareMode: true, ws: false } })
  try {
    const { Samples } = await server.ssrLoadModule('/src/pages_mine/vantor/samples.ts')
    const { emptyChart, isChartRepart, withPoint } = await server.ssrLoadModule(
      '/src/common/evaluate-chart.ts',
    )
    const hours = Array.from({ length: ROUNDS }, () => {
      const samples = new Samples(TARGETS)
      let chart = emptyChart(50)
      // Index 60 is the first minute after a full hour, hence 61 entries.
      const minutes = Array.from({ length: 61 }, (_, minute) => {
        const start = performance.now()
        for (let second = minute * BLOCK + 1; second <= (minute + 1) * BLOCK; second++) {
          // Rates run from 95 to 154, so they pass both target limits, 100 and 150, every minute.
          const point = [second, 95 + (second % BLOCK)]
          // The chart is asked about the point before `withPoint` adds it.
          samples.take(point[1], !isChartRepart(point, 0, chart))
          chart = withPoint(chart, point, second, 0, 300)
        }
        return performance.now() - start
      })
      return { early: minutes[5], late: minutes[60] }
    })
    const late = median(hours.map((hour) => hour.late))
    const early = median(hours.map((hour) => hour.early))
    // From ms per block to ns per sample: 0.06 ms for 60 samples is 1,000 ns each.
    return [
      { what: 'A heart-rate sample after an hour', value: (late / BLOCK) * 1e6, unit: 'ns' },
      { what: '… against one after five minutes', value: late / early, unit: '×', budget: 2 },
    ]
  } finally {
    await server.close()
  }
}
