import type { Clock, Timer } from '@/runtime/clock'
import { write, type CommandTarget } from './link'

const SPACING = 150
const RETRY_DELAY = 800
/** In ms. Reads with an interval up to this aren't repeated. */
const SHORTEST_POLL = 100

/**
 * Delays writes to a machine, which loses commands if they come too fast. One read and one command can wait at a time.
 */
export class Pacer {
  private lastWrite = -Infinity
  private readTimer?: Timer
  private controlTimer?: Timer

  constructor(private readonly clock: Clock) {}

  /**
   * Sends a read, or returns false if it has to wait. `again` is called after the wait, after a refusal, and every
   * `every` ms.
   */
  read(target: CommandTarget, value: ArrayBuffer, again: () => void, every: number): boolean {
    this.cancelRead()
    const wait = this.waitLeft()
    if (wait > 0) {
      this.readLater(again, wait)
      return false
    }
    this.send(target, value, () => this.readLater(again, RETRY_DELAY))
    if (every > SHORTEST_POLL) this.readLater(again, every)
    return true
  }

  /** Sends a command, or returns false if it has to wait for its turn. `force` then sends it again with `now`. */
  control(target: CommandTarget, value: ArrayBuffer, force: () => void, now: boolean): boolean {
    this.clock.clearTimeout(this.controlTimer)
    if (!now && this.waitLeft() > 0) {
      this.lastWrite += SPACING
      this.controlLater(force, this.waitLeft())
      return false
    }
    this.send(target, value, () => this.controlLater(force, RETRY_DELAY))
    return true
  }

  cancelRead(): void {
    this.clock.clearTimeout(this.readTimer)
  }

  private waitLeft(): number {
    return this.lastWrite + SPACING - this.clock.now()
  }

  private send(target: CommandTarget, value: ArrayBuffer, onRefused: () => void): void {
    this.lastWrite = this.clock.now()
    write(target, value, onRefused)
  }

  private readLater(again: () => void, delay: number): void {
    this.cancelRead()
    this.readTimer = this.clock.setTimeout(again, delay)
  }

  private controlLater(force: () => void, delay: number): void {
    this.clock.clearTimeout(this.controlTimer)
    this.controlTimer = this.clock.setTimeout(force, delay)
  }
}
