import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

/** The journeys test the built app. Each has its own school, so they can run side by side. */
export default defineConfig({
  root: fileURLToPath(new URL('../..', import.meta.url)),
  test: {
    include: ['tests/journeys/**/*.journey.ts'],
    globalSetup: 'tests/journeys/builds.setup.ts',
    setupFiles: ['tests/clock.ts', 'tests/patience.ts'],
    environment: 'node',
    // The phones of the journeys are in China, and the demo school's times follow this time zone.
    env: { TZ: 'Asia/Shanghai' },
    // The longest journeys take nearly three minutes on a busy machine.
    testTimeout: 300_000,
    hookTimeout: 120_000,
    sequence: { concurrent: true },
    // More would only slow each other down: without a graphics card, the browser draws with all processor cores.
    maxWorkers: '50%',
    maxConcurrency: 2,
  },
})
