import type { ComponentPublicInstance } from 'vue'

/** Whether the parent listens to an event: some components only act as a button if it does. */
export function hasListener(this: Pick<ComponentPublicInstance, '$'>, listener: `on${string}`): boolean {
  return Boolean(this.$.vnode.props?.[listener])
}
