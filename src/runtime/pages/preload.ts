import type { Clock } from '../clock'

const FIRST_SCREEN_TIME = 3000
const BREATH = 50

interface FolderLoaderSetup {
  clock: Clock
  /** The routes of a folder. A single route is returned as it is. */
  routesOf(folder: string): string[]
  load(route: string): Promise<unknown>
  /** Whether the user is waiting for a page to load. */
  isBusy(): boolean
}

/** Loads screens that are likely to be opened next, one after another, while the phone is idle. */
export class FolderLoader {
  private readonly done = new Set<string>()
  private waiting: string[] = []
  private running = false

  constructor(private readonly setup: FolderLoaderSetup) {}

  want(folders: string[] = []): void {
    this.waiting.push(...folders.filter((folder) => !this.done.has(folder) && !this.waiting.includes(folder)))
    if (!this.running && this.waiting.length) void this.run()
  }

  private async run(): Promise<void> {
    this.running = true
    await this.pause(FIRST_SCREEN_TIME)
    try {
      while (this.waiting.length) await this.loadFolder(this.waiting[0])
    } catch {
      // The network is bad: leave the rest until it is needed.
      this.waiting = []
    }
    this.running = false
  }

  private async loadFolder(folder: string): Promise<void> {
    for (const route of this.setup.routesOf(folder)) {
      do await this.pause(BREATH)
      while (this.setup.isBusy())
      await idle()
      await this.setup.load(route)
    }
    this.done.add(folder)
    this.waiting.shift()
  }

  private pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.setup.clock.setTimeout(resolve, ms))
  }
}

function idle(): Promise<void> {
  // Safari doesn't report when it is idle.
  if (!('requestIdleCallback' in globalThis)) return Promise.resolve()
  return new Promise((resolve) => requestIdleCallback(() => resolve()))
}
