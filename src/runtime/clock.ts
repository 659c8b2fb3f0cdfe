/** A test's own clock may name its timers by plain numbers. */
export type Timer = ReturnType<typeof setTimeout> | number

/** Passed to code that waits or retries, so that tests can advance it by hand. */
export interface Clock {
  now(): number
  setTimeout(fn: () => void, ms: number): Timer
  clearTimeout(timer?: Timer): void
  setInterval(fn: () => void, ms: number): Timer
  clearInterval(timer?: Timer): void
}

// The globals are looked up at each call: fake timers put in their place later count too.
export const clock: Clock = {
  now: () => Date.now(),
  setTimeout: (fn, ms) => setTimeout(fn, ms),
  clearTimeout: (timer) => clearTimeout(timer),
  setInterval: (fn, ms) => setInterval(fn, ms),
  clearInterval: (timer) => clearInterval(timer),
}
