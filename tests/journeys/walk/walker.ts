import type { Request } from 'playwright-core'
import { vi } from 'vitest'
import { PATIENCE, type Phone } from '../phone.ts'
import { openAddress, visibleFaults } from './in-page.ts'

/** In ms: a screen has finished loading when no request has started or ended for this time. */
const QUIET_TIME = 150
/** In ms: a fault only counts if it lasts this long, as a slow machine may still be drawing. */
const FAULT_TIME = 3000
const POLL_TIME = 25
/**
 * Sound and video stay open while they play. If a page closes while its worker is loading, the browser never reports the
 * end of that request.
 */
const isEndless = (request: Request) =>
  request.resourceType() === 'media' || /-worker-[^/]+\.js$/.test(request.url())

/** Opens one route after another in the running app, and returns the faults of each. */
export class Walker {
  private readonly pending = new Set<Request>()
  private lastActivity = 0
  private reported = 0

  constructor(private readonly phone: Phone) {
    const ended = (request: Request) => {
      if (this.pending.delete(request)) this.lastActivity = Date.now()
    }
    phone.page.on('request', (request) => {
      if (!isEndless(request)) this.pending.add(request)
    })
    phone.page.on('requestfinished', ended).on('requestfailed', ended)
  }

  visit(address: string, refusal = ''): Promise<string[]> {
    return this.reach(address, () =>
      this.phone.page.evaluate(openAddress, [address, PATIENCE, refusal] as const),
    )
  }

  /** Runs `open`, and returns the faults of the screen that it opens, each starting with `name`. */
  async reach(name: string, open: () => Promise<void>): Promise<string[]> {
    const faults = await open()
      .then(() => this.inspect())
      .catch((error) => [String(error).split('\n')[0]])
    const troubles = this.phone.unexpectedTroubles().slice(this.reported)
    this.reported += troubles.length
    return [...faults, ...troubles].map((fault) => `${name}: ${fault}`)
  }

  hasDialog(): Promise<boolean> {
    const { page } = this.phone
    return page.getByRole('dialog').or(page.getByRole('alertdialog')).first().isVisible()
  }

  /** Restarts the app on the home page, so that nothing of earlier screens is left. */
  async restart() {
    await this.phone.page.goto('about:blank')
    this.pending.clear()
    await this.phone.open()
    await this.phone.page.getByRole('tab', { name: '主页', selected: true }).waitFor()
    await this.settle()
  }

  private async inspect(): Promise<string[]> {
    const { page } = this.phone
    await this.settle()
    const deadline = Date.now() + FAULT_TIME
    for (;;) {
      const faults = await page.evaluate(visibleFaults)
      if (!faults.length || Date.now() > deadline) return faults
      await this.settle()
    }
  }

  async settle() {
    this.lastActivity = Date.now()
    await vi.waitFor(
      () => {
        const [request] = this.pending
        if (request) throw new Error(`still waiting for ${request.url().split('?')[0]}`)
        if (Date.now() - this.lastActivity < QUIET_TIME) throw new Error('never stops sending requests')
      },
      { timeout: PATIENCE, interval: POLL_TIME },
    )
  }
}
