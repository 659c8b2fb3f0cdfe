import { readFileSync } from 'node:fs'
import { loadEnv } from 'vite'
import { stop } from './packages.mjs'

/** By its name. */
const IS_ADDRESS = /^VITE_(\w+_URL|MAP_TILES)$/

/** Stops at settings with which the app would seem to work, but be another edition or ask another address. */
export function checkSettings(mode) {
  const settings = loadEnv(mode, '.')
  for (const [name, address] of Object.entries(settings)) {
    if (!address || !IS_ADDRESS.test(name)) continue
    const scheme = name === 'VITE_SOCKET_URL' ? 'ws' : 'http'
    // Without "https://", a browser would take it for a path on the app's own host.
    if (!new RegExp(`^${scheme}s?://[^/]`).test(address)) {
      stop(`${name} must begin with ${scheme}s:// or ${scheme}://, unlike "${address}".`)
    }
  }
  const editions = Object.keys(JSON.parse(readFileSync('src/config/editions.json', 'utf8')))
  const edition = settings.VITE_SOFTNAME
  if (edition && !editions.includes(edition)) {
    stop(`VITE_SOFTNAME must be ${editions.join(', ')} or empty, unlike "${edition}".`)
  }
}
