import type { VNode } from 'vue'

/**
 * Forces the layout of a virtualizer's new rows, as a handler for `@vue:updated`. Safari may otherwise measure them too
 * early, with a height of 0, and the list would leave them out.
 */
export function layOutRows({ el }: VNode): void {
  if (el instanceof HTMLElement) el.getBoundingClientRect()
}
