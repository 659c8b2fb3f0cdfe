/** A timer's handle; a test's own clock may use plain numbers. */
export type Timer = ReturnType<typeof setTimeout> | number

/** The time and timers, passed to code that waits or retries, so that tests can advance them by hand. */
export interface Clock {
  now(): number
  setTimeout(fn: () => void, ms: number): Timer
  clearTimeout(timer?: Timer): void
  setInterval(fn: () => void, ms: number): Timer
  clearInterval(timer?: Timer): void
}

// Look the globals up at each call, so that fake timers installed later work, too.
export const clock: Clock = {
  now: () => Date.now(),
  setTimeout: (fn, ms) => setTimeout(fn, ms),
  clearTimeout: (timer) => clearTimeout(timer),
  setInterval: (fn, ms) => setInterval(fn, ms),
  clearInterval: (timer) => clearInterval(timer),
}
