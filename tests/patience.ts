import { vi } from 'vitest'

const { waitFor } = vi
const PATIENCE = 15_000

// Vitest's own limit of one second is too short, as the tests share the machine with the build.
vi.waitFor = (callback, options = {}) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: PATIENCE, ...options })
