import { readdirSync } from 'node:fs'
import { ensurePackages } from './packages.mjs'

const FOLDER = 'tests/bench'

ensurePackages()
const { build, runnerImport } = await import('vite')
await build({ logLevel: 'warn' })
// The build leaves its mark there, and a development server would then be without the gallery.
delete process.env.NODE_ENV

/** Each file of the folder gives its figures; names on the command line choose among them. */
const chosen = process.argv.slice(2)
const files = readdirSync(FOLDER).filter((name) => name.endsWith('.bench.ts'))
for (const file of files.filter((name) => !chosen.length || chosen.some((part) => name.includes(part)))) {
  const { module } = await runnerImport(`./${FOLDER}/${file}`, { configFile: false, logLevel: 'error' })
  for (const { what, value, unit, budget } of await module.default()) {
    const isOver = budget !== undefined && value > budget
    const number = value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 })
    const note =
      budget === undefined ? '' : `  (${isOver ? 'over the' : 'within the'} budget of ${budget} ${unit})`
    console.log(`${`${number} ${unit}`.padStart(12)}  ${what}${note}`)
    if (isOver) process.exitCode = 1
  }
}
