import { clock } from './clock'

/** In ms: how long a step of the work may hold up the phone. */
const STEP_TIME = 8

/** Long work on many entries, with pauses in which the phone answers taps. */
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
