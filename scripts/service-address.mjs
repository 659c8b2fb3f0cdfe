import { loadEnv } from 'vite'
import { stop } from './packages.mjs'

/** Without "https://", the app would take the service's address for a path on its own host. */
export function checkServiceAddress(mode) {
  const address = loadEnv(mode, '.').VITE_SERVICE_URL
  if (!address || /^https?:\/\/[^/]/.test(address)) return
  stop(`VITE_SERVICE_URL must begin with https:// or http://, unlike "${address}".`)
}
