import type { ComponentPublicInstance } from 'vue'

/** As a method of a component: whether its parent listens to an event. Only then is it a button. */
export function hasListener(this: Pick<ComponentPublicInstance, '$'>, listener: `on${string}`): boolean {
  return Boolean(this.$.vnode.props?.[listener])
}
