import { empty, unit } from '@/lib/utils'

/** Converts a length to CSS. An empty one gives undefined, so the style isn't changed. */
export const cssLength = (value: unknown) => (empty(value) ? undefined : unit(value))
