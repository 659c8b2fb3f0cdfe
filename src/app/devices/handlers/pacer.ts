import type { Clock, Timer } from '@/runtime/clock'
import { write, type CommandTarget } from './link'

const SPACING = 150
const RETRY_DELAY = 800
/** A read with no longer an interval than this isn't repeated. */
const SHORTEST_POLL = 100

/** Spaces the writes to a machine, which loses commands that follow too closely. One read and one control can wait. */
export class Pacer {
  private lastWrite = -Infinity
  private readTimer?: Timer
  private controlTimer?: Timer

  constructor(private readonly clock: Clock) {}

  /** False when it has to wait. `again` repeats the caller's operation: after the wait, a refusal, or `every` ms. */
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

  /** False when it has to wait; it then reserves the next turn. `force` repeats the caller's operation with `now`. */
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
