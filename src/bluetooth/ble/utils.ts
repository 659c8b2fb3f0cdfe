import { sort as sortRows } from '@/lib/arr'
import { isRecord } from '@/lib/utils'

/** Whether a value is empty. Unlike for `$fn.empty`, "0" and " " aren't. */
export function empty(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0
  return isRecord(value) ? Object.keys(value).length === 0 : !value
}

export const lower = (value: unknown): string => String(value).toLocaleLowerCase()

export const upper = (value: unknown): string => String(value).toLocaleUpperCase()

/** Returns a copy of the list, sorted by these properties. */
export function sort<T>(
  list: T[] = [],
  props: (keyof T & string)[] = [],
  orders: ('asc' | 'desc')[] = [],
): T[] {
  return props.length ? sortRows(list, props, orders) : [...list]
}
