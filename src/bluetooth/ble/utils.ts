import { sort as sortRows } from '@/lib/arr'
import { isRecord } from '@/lib/utils'

/** Narrower than `$fn.empty`: "0" and " " are not empty here. */
export function empty(value: unknown): boolean {
  if (Array.isArray(value)) return value.length === 0
  return isRecord(value) ? Object.keys(value).length === 0 : !value
}

export const lower = (value: unknown): string => String(value).toLocaleLowerCase()

export const upper = (value: unknown): string => String(value).toLocaleUpperCase()

/** A new list, stably sorted by the properties in turn. */
export function sort<T>(
  list: T[] = [],
  props: (keyof T & string)[] = [],
  orders: ('asc' | 'desc')[] = [],
): T[] {
  return props.length ? sortRows(list, props, orders) : [...list]
}
