/** The number of slots in the pager, which is circular. */
export const SLOTS = 3

/** The shorter way between two slots: -1, 0 or 1. */
export const stepBetween = (from: number, to: number) => ((to - from + SLOTS + 1) % SLOTS) - 1
