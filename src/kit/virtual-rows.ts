import type { VNode } from 'vue'

/**
 * For a virtualizer's `@vue:updated`: lays its new rows out at once. Safari may measure them before it has done so
 * itself, and the list would leave out rows that it takes to be 0 px high.
 */
export function layOutRows({ el }: VNode): void {
  if (el instanceof HTMLElement) el.getBoundingClientRect()
}
