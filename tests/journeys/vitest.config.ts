import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/** Journeys walk the built app, each with a school of its own, so they run side by side. */
export default defineConfig({
  root: fileURLToPath(new URL('../..', import.meta.url)),
  test: {
    include: ['tests/journeys/**/*.journey.ts'],
    globalSetup: 'tests/journeys/builds.setup.ts',
    environment: 'node',
    // The demo school follows it, and the phones of the journeys are in China.
    env: { TZ: 'Asia/Shanghai' },
    // The longest take nearly three minutes when other work fills the machine.
    testTimeout: 300_000,
    hookTimeout: 120_000,
    sequence: { concurrent: true },
    // More phones at once only wait for each other: a browser without a graphics card draws with all processors.
    maxWorkers: '50%',
    maxConcurrency: 2,
  },
})
