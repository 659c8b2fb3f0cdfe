/** Number of slots in the circular pager. */
export const SLOTS = 3

/** The shorter distance between two slots: -1, 0 or 1. */
export const stepBetween = (from: number, to: number) => ((to - from + SLOTS + 1) % SLOTS) - 1
