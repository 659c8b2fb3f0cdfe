import type { ComponentOptions, ComponentPublicInstance } from 'vue'
import type { Timer } from '@/runtime/clock'

/** State shared by the App's services that isn't needed after a restart. */
export interface GlobalData {
  /** The school's record, as last loaded. */
  unit: Record<string, unknown>
  /** Whether the app is in the foreground. */
  appshow: boolean
  /** The timer for opening a chat whose notification was tapped. */
  pushtimer: Timer | null
  pushretry: number
  /** Whether the app has returned to the foreground since the launch. */
  launch: boolean
}

/**
 * The App, as services and screens use it (`this.$app`). Each service declares its own methods in its file: `declare
 * module './app' { interface App extends PushServices {} }`.
 */
export interface App extends ComponentPublicInstance {
  globalData: GlobalData
}

/** Defines one service of the App. In its methods, `this` is the whole App. */
export function appService<Operations extends object>(
  service: Omit<ComponentOptions, 'methods'> & { methods: Operations } & ThisType<App>,
): ComponentOptions {
  return service
}
