import { clock } from './clock'

/** In ms. How long the work may block the phone before a pause. */
const STEP_TIME = 8

/** Processes many entries, with pauses in which the phone can answer taps. */
export async function inSteps<From, To>(entries: Iterable<From>, work: (entry: From) => To): Promise<To[]> {
  const done: To[] = []
  let pause = clock.now() + STEP_TIME
  for (const entry of entries) {
    if (clock.now() > pause) {
      await new Promise<void>((resolve) => clock.setTimeout(resolve, 0))
      pause = clock.now() + STEP_TIME
    }
    done.push(work(entry))
  }
  return done
}
