import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findChromium } from './chromium.mjs'

// Sees to the browser that the journeys drive: Debian's package, where one may install it.
const mayInstall = existsSync('/etc/debian_version') && process.getuid?.() === 0
if (!findChromium() && mayInstall) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...args) => spawnSync('apt-get', args, { stdio: 'inherit', env })
  apt('update')
  apt('install', '-y', '--no-install-recommends', 'chromium')
}
if (!findChromium()) {
  console.error('No Chrome or Chromium found: install one, or name its program in CHROMIUM.')
  process.exit(1)
}
