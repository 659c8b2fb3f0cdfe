import { readdirSync } from 'node:fs'
import { ensurePackages, stop } from './packages.mjs'

const FOLDER = 'tests/bench'
// The demo school's lesson times follow this time zone, and with them what the screens show.
process.env.TZ = 'Asia/Shanghai'

/**
 * `npm run bench -- chat` only runs the `.bench.ts` files whose path contains that word. Each returns figures, and is
 * given the output of the build.
 */
const words = process.argv.slice(2)
const isChosen = (path) => !words.length || words.some((word) => path.includes(word))
const files = readdirSync(FOLDER, { recursive: true })
  .filter((path) => path.endsWith('.bench.ts') && isChosen(path))
  .sort()
if (!files.length) stop(`No benchmark has "${words.join('" or "')}" in its path.`)

ensurePackages()
const { runnerImport } = await import('vite')
const load = async (path) =>
  (await runnerImport(`./${FOLDER}/${path}`, { configFile: false, logLevel: 'error' })).module
const output = await (await load('built.ts')).buildApp()

for (const file of files) {
  for (const { what, value, unit, budget } of await (await load(file)).default(output)) {
    const isOver = budget !== undefined && value > budget
    const number = value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 })
    const note =
      budget === undefined ? '' : `  (${isOver ? 'over the' : 'within the'} budget of ${budget} ${unit})`
    console.log(`${`${number} ${unit}`.padStart(12)}  ${what}${note}`)
    if (isOver) process.exitCode = 1
  }
}
