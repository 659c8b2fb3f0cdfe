import { vi } from 'vitest'

const { waitFor, waitUntil } = vi
const PATIENCE = 15_000

const patient = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === 'number' ? options : { timeout: PATIENCE, ...options }

// Vitest's own limit of one second is too short, as the tests share the machine with the build.
vi.waitFor = (callback, options) => waitFor(callback, patient(options))
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options))
