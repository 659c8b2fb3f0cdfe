import { ensurePackages, stop } from './packages.mjs'

ensurePackages()
const { build } = await import('vite')
const { checkSettings } = await import('./settings.mjs')
checkSettings('production')
try {
  await build({ logLevel: 'warn' })
} catch (error) {
  stop(error.message)
}
