import { readFileSync } from 'node:fs'
import { loadEnv } from 'vite'
import { stop } from './packages.mjs'

/** Stops at settings with which the app would seem to work, but be another edition or ask another address. */
export function checkSettings(mode) {
  const settings = loadEnv(mode, '.')
  for (const name of ['VITE_SERVICE_URL', 'VITE_DORRIMEL_URL']) {
    const address = settings[name]
    // Without "https://", a browser would take it for a path on the app's own host.
    if (address && !/^https?:\/\/[^/]/.test(address)) {
      stop(`${name} must begin with https:// or http://, unlike "${address}".`)
    }
  }
  const editions = Object.keys(JSON.parse(readFileSync('src/config/editions.json', 'utf8')))
  const edition = settings.VITE_SOFTNAME
  if (edition && !editions.includes(edition)) {
    stop(`VITE_SOFTNAME must be ${editions.join(', ')} or empty, unlike "${edition}".`)
  }
}
