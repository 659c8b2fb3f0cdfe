import type { ComponentPublicInstance } from 'vue'

/** A component's method: whether its parent listens, since only what answers a tap is a button. */
export function hears(this: Pick<ComponentPublicInstance, '$'>, listener: `on${string}`): boolean {
  return Boolean(this.$.vnode.props?.[listener])
}
