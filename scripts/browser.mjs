import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findChromium, SHELL } from './chromium.mjs'

// Provides the browser that the journeys drive and a Chinese font for it: Debian's packages, where we may install.

/** macOS and Windows always have one. */
function hasChineseFont() {
  if (process.platform !== 'linux') return true
  return Boolean(spawnSync('fc-list', [':lang=zh-cn'], { encoding: 'utf8' }).stdout?.trim())
}

/** Shows its output only when it fails. */
function apt(...args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const { status, stdout, stderr } = spawnSync('apt-get', args, { env, encoding: 'utf8' })
  if (status !== 0) console.error(stdout, stderr)
}

const mayInstall = existsSync('/etc/debian_version') && process.getuid?.() === 0
const browser = findChromium()
// A browser that opens windows will do, but journeys take twice the time in it.
const isChosen = browser && [process.env.CHROMIUM, SHELL].some((name) => name && browser.endsWith(name))
const missing = [...(isChosen ? [] : [SHELL]), ...(hasChineseFont() ? [] : ['fontconfig', 'fonts-noto-cjk'])]
if (missing.length && mayInstall) {
  apt('update')
  apt('install', '-y', '--no-install-recommends', ...missing)
}
if (!hasChineseFont()) {
  console.warn(
    'No Chinese font found: journeys that depend on the layout may fail. Install Noto Sans CJK (fonts-noto-cjk).',
  )
}
if (!findChromium()) {
  console.error('No Chrome or Chromium found: install one, or name its program in CHROMIUM.')
  process.exit(1)
}
