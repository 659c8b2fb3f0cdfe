/**
 * The service's time, for what it compares with its own: starts, deadlines, when a record was made. A phone's clock may
 * be an hour off.
 */
import { clock } from '@/runtime/clock'

/** In ms. An answer takes a while, and its header names whole seconds: below that, the phone's clock counts. */
const TOLERANCE = 60_000

let difference = 0

export const serviceClock = {
  /** In ms. */
  now: () => clock.now() + difference,

  /** Takes the `Date` header of an answer. Other origins don't always let the app read it. */
  read(header = '', sentAt = clock.now()): void {
    const [time, receivedAt] = [Date.parse(header), clock.now()]
    if (Number.isNaN(time) || receivedAt < sentAt) return
    // By a right clock, the answer was written while the request ran.
    const apart = time < sentAt ? time - sentAt : Math.max(time - receivedAt, 0)
    difference = Math.abs(apart) < TOLERANCE ? 0 : apart
  },
}
