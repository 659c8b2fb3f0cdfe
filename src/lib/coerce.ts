/** The text of any value: '' for an absent one and for those that have none. */
export function toText(value: unknown): string {
  if (typeof value === 'string') return value
  if (value === null || value === undefined) return ''
  return attempt(() => String(value), '')
}

/** The number that a value reads as, NaN when there is none. */
export function toNumber(value: unknown): number {
  return typeof value === 'number' ? value : attempt(() => Number(value), NaN)
}

/** What the work gives, or the other value when it throws. */
export function attempt<T>(work: () => T, otherwise: T): T {
  try {
    return work()
  } catch {
    return otherwise
  }
}
