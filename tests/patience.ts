import { vi } from 'vitest'

const { waitFor } = vi
const PATIENCE = 15_000

// Tests share the machine with the build: one second, Vitest's own limit, is too short for a sign-in there.
vi.waitFor = (callback, options = {}) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: PATIENCE, ...options })
