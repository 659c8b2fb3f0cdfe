import { ensurePackages } from './packages.mjs'

ensurePackages()
const { build } = await import('vite')
await build()
