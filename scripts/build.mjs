import { ensurePackages, stop } from './packages.mjs'

ensurePackages()
const { build } = await import('vite')
const { checkServiceAddress } = await import('./service-address.mjs')
checkServiceAddress('production')
try {
  await build({ logLevel: 'warn' })
} catch (error) {
  stop(error.message)
}
