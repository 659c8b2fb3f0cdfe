import { ensurePackages, stop } from './packages.mjs'

ensurePackages()
const { build } = await import('vite')
await build().catch((error) => stop(error.message))
