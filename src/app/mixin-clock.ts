import type { Open } from '@/store'

export interface ClockService {
  /** Fetches the rule that the member clocks in by; the callback gets it. */
  clockinIndex(callback?: (rule: Open) => void): Promise<void>
  /** The slot that is due. */
  calcClockIndex(): number
  /** The phone's location service is switched on. */
  checkLocation(): boolean
  /** Reminds of clocking in; the same words once a day. */
  clockMessage(content: string, notify?: boolean, title?: string): void
}

declare module './app' {
  interface App extends ClockService {}
}
