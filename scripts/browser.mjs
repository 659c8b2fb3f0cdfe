import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findChromium, SHELL } from './chromium.mjs'

// Finds the browser that the journeys need and a font with Chinese characters. On Debian, as root, it installs what is
// missing.

/** Only checked on Linux: macOS and Windows always have a Chinese font. */
function hasChineseFont() {
  if (process.platform !== 'linux') return true
  return Boolean(spawnSync('fc-list', [':lang=zh-cn'], { encoding: 'utf8' }).stdout?.trim())
}

/** Runs `apt-get`, and shows its output only if it fails. */
function apt(...args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const { status, stdout, stderr } = spawnSync('apt-get', args, { env, encoding: 'utf8' })
  if (status !== 0) console.error(stdout, stderr)
}

const mayInstall = existsSync('/etc/debian_version') && process.getuid?.() === 0
const browser = findChromium()
// An ordinary Chromium also works, but the journeys take twice as long in it.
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
