/**
 * The service's time, as a phone's clock may be wrong by hours. It is the current time of everything in `lib/time`. To
 * measure a duration, use `runtime/clock` instead, as this time jumps when the first reply arrives.
 */
import { clock } from '@/runtime/clock'

/** In ms. Smaller differences are ignored, since replies take time and their header only has whole seconds. */
const TOLERANCE = 60_000

let difference = 0

export const serviceClock = {
  /** In ms. */
  now: () => clock.now() + difference,

  /** Reads the `Date` header of a reply. On other origins it may be hidden from the app. */
  read(header = '', sentAt = clock.now()): void {
    const [time, receivedAt] = [Date.parse(header), clock.now()]
    if (Number.isNaN(time) || receivedAt < sentAt) return
    // If the phone's clock is right, the reply was written between sending and receiving.
    const apart = time < sentAt ? time - sentAt : Math.max(time - receivedAt, 0)
    difference = Math.abs(apart) < TOLERANCE ? 0 : apart
  },
}
