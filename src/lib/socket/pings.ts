import { storage } from '@/runtime/storage'

/** The storage key for whether the service sends pings, so that the next run can expect them from the start. */
const ITEM = 'socketPings'

/** All in ms. The period is only known after two pings, so a long one is assumed until then. */
const ASSUMED_PERIOD = 60_000
const LONGEST_PERIOD = 300_000
/** Pings closer together than this were delayed and delivered at once. */
const SHORTEST_PERIOD = 1000
const GRACE = 1000
const GAPS_KEPT = 3

/** Measures how often the service sends pings, to know how long a working connection can be silent. */
export class PingPeriod {
  private gaps: number[] = []
  private period = storage.get(ITEM) ? ASSUMED_PERIOD : 0
  /** When the last ping on the current connection arrived. */
  private lastPing?: number

  /** In ms; 0 if the service has never sent a ping, so that silence means nothing. */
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

  /** If a connection times out before its first ping, the service may have changed to a longer period. */
  onTimeout(): void {
    if (this.lastPing !== undefined) return
    storage.remove(ITEM)
    this.gaps = []
    this.period = Math.min(2 * this.period, LONGEST_PERIOD)
  }
}
