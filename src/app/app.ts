import type { ComponentOptions, ComponentPublicInstance } from 'vue'
import type { Timer } from '@/runtime/clock'

/** State that the services share and that no restart needs. */
export interface GlobalData {
  /** The school record last fetched. */
  unit: Record<string, unknown>
  /** The app is in the foreground. */
  appshow: boolean
  /** The pending attempt to open a chat that was tapped in a notification. */
  pushtimer: Timer | null
  pushretry: number
  /** The first return to the foreground after the launch is over. */
  launch: boolean
}

/**
 * The App as services and screens see it (`this.$app`). Each service adds its own operations in its file:
 * `declare module './app' { interface App extends PushServices {} }`.
 */
export interface App extends ComponentPublicInstance {
  globalData: GlobalData
}

/** One service of the App: its operations, with the whole App as `this`. */
export function appService<Operations extends object>(
  service: Omit<ComponentOptions, 'methods'> & { methods: Operations } & ThisType<App>,
): ComponentOptions {
  return service
}
