import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
process.chdir(root)

const OLDEST_NODE = [20, 19]

/** Installs the npm packages if they are missing or don't match the lock file. */
export function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < OLDEST_NODE[0] || (major === OLDEST_NODE[0] && minor < OLDEST_NODE[1])) {
    stop(`Node ${OLDEST_NODE.join('.')} or newer is needed; this is ${process.versions.node}.`)
  }
  const installed = 'node_modules/.package-lock.json'
  if (!existsSync(installed)) npm('ci')
  else if (isBehind(installed)) npm('install')
}

function isBehind(installed) {
  const versions = (file) => JSON.parse(readFileSync(file, 'utf8')).packages
  const present = versions(installed)
  return Object.entries(versions('package-lock.json')).some(
    ([path, { version, optional }]) => path && !optional && present[path]?.version !== version,
  )
}

function npm(command) {
  console.log(`Installing libraries (npm ${command}) …`)
  const isWindows = process.platform === 'win32'
  const run = () => spawnSync('npm', [command], { stdio: 'inherit', shell: isWindows }).status
  // A second try, as npm gives up when a download stalls.
  if (run() !== 0 && run() !== 0) stop('The libraries could not be installed: see above.')
}

export function stop(message) {
  console.error(message)
  process.exit(1)
}
