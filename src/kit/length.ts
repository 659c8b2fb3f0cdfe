import { empty, unit } from '@/lib/utils'

/** A length as a style takes it; an empty one leaves the style as it is. */
export const cssLength = (value: unknown) => (empty(value) ? undefined : unit(value))
