/** Converts any value to text; '' for missing values and for those without a text form. */
export function toText(value: unknown): string {
  if (typeof value === 'string') return value
  if (value === null || value === undefined) return ''
  return attempt(() => String(value), '')
}

/** Converts any value to a number; NaN if that isn't possible. */
export function toNumber(value: unknown): number {
  return typeof value === 'number' ? value : attempt(() => Number(value), NaN)
}

/** Returns the result of `work`, or `otherwise` if it throws. */
export function attempt<T>(work: () => T, otherwise: T): T {
  try {
    return work()
  } catch {
    return otherwise
  }
}
