import { ensurePackages, stop } from './packages.mjs'

ensurePackages()
const { build } = await import('vite')
try {
  await build({ logLevel: 'warn' })
} catch (error) {
  stop(error.message)
}
