/**
 * The service's time, as a phone's clock may be wrong by hours. It is the current time of everything in `lib/time`. To
 * measure a duration, use `runtime/clock` instead, as this time jumps when a reply corrects it.
 */
import { clock } from '@/runtime/clock'
import { storage } from '@/runtime/storage'

const ITEM = 'clock'
const SECOND = 1000

/** In ms. How far the service is ahead of the phone. It is stored, as screens open before the first reply. */
let difference = Number(storage.get(ITEM)) || 0

export const serviceClock = {
  /** In ms. */
  now: () => clock.now() + difference,

  /** Reads the `Date` header of a reply. On other origins it may be hidden from the app. */
  read(header = '', sentAt = clock.now()): void {
    const [time, receivedAt] = [Date.parse(header), clock.now()]
    if (Number.isNaN(time) || receivedAt < sentAt) return
    // The reply was written between sending and receiving, and its header only has whole seconds. The difference changes
    // only if it contradicts that, so replies that take longer don't make it less exact.
    const corrected = Math.min(Math.max(difference, time - receivedAt), time + SECOND - sentAt)
    if (corrected !== difference) storage.set(ITEM, (difference = corrected))
  },
}
