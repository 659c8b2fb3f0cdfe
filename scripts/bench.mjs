import { readdirSync } from 'node:fs'
import { ensurePackages, stop } from './packages.mjs'

const FOLDER = 'tests/bench'
// The school's hours, and so what its screens hold, follow the machine's zone.
process.env.TZ = 'Asia/Shanghai'

/** Every `.bench.ts` file in or below the folder is handed the build's files and gives its figures; words choose by path. */
const words = process.argv.slice(2)
const isChosen = (path) => !words.length || words.some((word) => path.includes(word))
const files = readdirSync(FOLDER, { recursive: true })
  .filter((path) => path.endsWith('.bench.ts') && isChosen(path))
  .sort()
if (!files.length) stop(`No benchmark has "${words.join('" or "')}" in its path.`)

ensurePackages()
const { build, runnerImport } = await import('vite')
const { output } = await build({ logLevel: 'warn' })
// The build leaves its mark there, and a development server would then be without the gallery.
delete process.env.NODE_ENV

for (const file of files) {
  const { module } = await runnerImport(`./${FOLDER}/${file}`, { configFile: false, logLevel: 'error' })
  for (const { what, value, unit, budget } of await module.default(output)) {
    const isOver = budget !== undefined && value > budget
    const number = value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 })
    const note =
      budget === undefined ? '' : `  (${isOver ? 'over the' : 'within the'} budget of ${budget} ${unit})`
    console.log(`${`${number} ${unit}`.padStart(12)}  ${what}${note}`)
    if (isOver) process.exitCode = 1
  }
}
