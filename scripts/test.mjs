import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { ensurePackages } from './packages.mjs'

const RESULTS = 'test-results'
// A long time limit, as the steps run side by side and slow each other down.
const PATIENT = '--testTimeout=30000'
// On a machine with little memory, Node's default heap is too small to check the types of the whole project.
const HEAP = '--max-old-space-size=4096'
/** `npm test -- leave` only runs the unit tests and journeys whose path contains that word. */
const words = process.argv.slice(2)

ensurePackages()
rmSync(RESULTS, { recursive: true, force: true })
mkdirSync(RESULTS)

const steps = []

/**
 * Runs a Node program as one step. Shows its output if it fails, and always for the browser step, which may have a
 * warning.
 */
async function step(name, program, ...args) {
  const started = Date.now()
  const output = []
  const child = spawn(process.execPath, [HEAP, program, ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
  child.stdout.on('data', (chunk) => output.push(chunk))
  child.stderr.on('data', (chunk) => output.push(chunk))
  const passed = (await new Promise((resolve) => child.on('close', resolve))) === 0
  if (!passed || name === 'browser') process.stdout.write(Buffer.concat(output))
  console.log(`${passed ? '✓' : '✗'} ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)`)
  steps.push({ name, passed })
  return passed
}

function vitest(name, ...args) {
  const report = ['--reporter=default', '--reporter=json', `--outputFile.json=${RESULTS}/${name}.json`]
  const filter = words.length ? ['--passWithNoTests', ...words] : []
  return step(name, 'node_modules/vitest/vitest.mjs', 'run', ...report, ...args, ...filter)
}

/** How many tests of a step passed and failed. A file that couldn't be loaded counts as one failure. */
function countsOf(name) {
  const file = `${RESULTS}/${name}.json`
  if (!existsSync(file)) return { passed: 0, failed: 0 }
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(file, 'utf8'))
  const broken = testResults.filter(
    ({ status, assertionResults }) => status === 'failed' && !assertionResults.length,
  )
  return { passed: numPassedTests, failed: numFailedTests + broken.length }
}

console.log('Types, lint, format, unit tests and build side by side, then the journeys …')
// Not into `dist`, which is the school's own build.
const build = step('build', 'node_modules/vite/bin/vite.js', 'build', '--outDir=node_modules/.cache/build')
const checks = [
  // The type check needs the declarations of the kit's components, which the build writes.
  build.then(() => step('types', 'node_modules/vue-tsc/bin/vue-tsc.js', '--noEmit')),
  step(
    'lint',
    'node_modules/eslint/bin/eslint.js',
    '.',
    '--cache',
    '--cache-location',
    'node_modules/.cache/eslint/',
  ),
  step('format', 'node_modules/prettier/bin/prettier.cjs', '--check', '.', '--cache'),
]
// The journeys wait for the build, which they open in a browser, and for the unit tests, which would slow them down.
const [built, hasBrowser] = await Promise.all([
  build,
  step('browser', 'scripts/browser.mjs'),
  vitest('unit-tests', PATIENT),
])
if (built && hasBrowser) await vitest('journeys', '--config', 'tests/journeys/vitest.config.ts')
else steps.push({ name: 'journeys (not run)', passed: false })
await Promise.all(checks)

const failedSteps = steps.filter(({ passed }) => !passed).map(({ name }) => name)
if (failedSteps.length) console.log(`Failed: ${failedSteps.join(', ')}`)
const [unit, journeys] = ['unit-tests', 'journeys'].map(countsOf)
console.log(`${unit.passed + journeys.passed} passed, ${unit.failed + journeys.failed} failed`)
const isUnmatched = words.length > 0 && !failedSteps.length && unit.passed + journeys.passed === 0
if (isUnmatched) console.log(`No test has "${words.join('" or "')}" in its path.`)
process.exitCode = failedSteps.length || isUnmatched ? 1 : 0
