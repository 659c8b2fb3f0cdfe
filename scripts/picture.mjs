// `npm run picture` retakes the README's picture from the built app.
import { ensurePackages } from './packages.mjs'

ensurePackages()
const { startVitest } = await import('vitest/node')
await startVitest('test', [], {
  config: 'tests/journeys/vitest.config.ts',
  include: ['tests/journeys/readme/picture.ts'],
  watch: false,
})
