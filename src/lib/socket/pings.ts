import { storage } from '@/runtime/storage'

/** Stored while the service is known to ping, so that a later run watches its first connection from the start. */
const ITEM = 'socketPings'

/** All in ms. One ping alone doesn't tell the period, so a long one is assumed until the second. */
const ASSUMED_PERIOD = 60_000
const LONGEST_PERIOD = 300_000
/** Pings closer than this were held up and delivered together. */
const SHORTEST_PERIOD = 1000
const GRACE = 1000
const GAPS_KEPT = 3

/** Learns how often the service pings, and from that how long a live connection can be silent. */
export class PingPeriod {
  private gaps: number[] = []
  private period = storage.get(ITEM) ? ASSUMED_PERIOD : 0
  /** When the current connection was last pinged. */
  private lastPing?: number

  /** 0 as long as the service has never pinged: then silence means nothing. */
  get silenceLimit(): number {
    return this.period && 2 * this.period + GRACE
  }

  onOpen(): void {
    this.lastPing = undefined
  }

  onPing(now: number): void {
    if (this.lastPing === undefined) storage.set(ITEM, true)
    const gap = now - (this.lastPing ?? now)
    this.lastPing = now
    if (gap >= SHORTEST_PERIOD) this.gaps = [...this.gaps, gap].slice(-GAPS_KEPT)
    this.period = this.gaps.length ? Math.min(Math.max(...this.gaps), LONGEST_PERIOD) : ASSUMED_PERIOD
  }

  /** A connection that timed out before its first ping may belong to a service that pings less often now. */
  onTimeout(): void {
    if (this.lastPing !== undefined) return
    storage.remove(ITEM)
    this.gaps = []
    this.period = Math.min(2 * this.period, LONGEST_PERIOD)
  }
}
