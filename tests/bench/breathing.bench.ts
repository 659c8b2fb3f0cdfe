import { createServer } from 'vite'
import { median, type Figure } from './figure.ts'

const FRAMES_AN_HOUR = 40_000
const BLOCK = 1000
const ROUNDS = 5

/**
 * Readings of the breathing mask. A hundred frames contain exactly nine breaths, so they can be repeated without a
 * break.
 */
const FRAMES = Array.from({ length: 100 }, (_, frame) => {
  const readings = Array.from({ length: 9 }, (_, at) => ((frame * 9 + at) % 100 < 20 ? '0DAC' : '0BB8'))
  return `0000${readings.join('')}`
})

/** Whether analysing the mask's readings becomes slower as a measurement goes on. */
export default async function breathing(): Promise<Figure[]> {
  const server = await createServer({ logLevel: 'silent', server: { middlewareMode: true, ws: false } })
  try {
    const { command, decode } = await server.ssrLoadModule('/src/bluetooth/vantor.ts')
    const timeBlock = () => {
      const start = performance.now()
      for (let frame = 0; frame < BLOCK; frame++) decode(FRAMES[frame % FRAMES.length], '', 'F1', 4.5)
      return performance.now() - start
    }
    const hours = Array.from({ length: ROUNDS }, () => {
      command('01')
      const blocks = Array.from({ length: FRAMES_AN_HOUR / BLOCK }, timeBlock)
      return { second: blocks[1], last: blocks[blocks.length - 1] }
    })
    return [
      {
        what: 'The last 1,000 breath frames of an hour',
        value: median(hours.map(({ last }) => last)),
        unit: 'ms',
      },
      {
        what: '… against the second 1,000',
        value: median(hours.map(({ last, second }) => last / second)),
        unit: '×',
        budget: 1.5,
      },
    ]
  } finally {
    await server.close()
  }
}
