/** The calendar pages through three slots in a ring. */
export const SLOTS = 3

/** How many slots on the other one lies, the shorter way round: -1, 0 or 1. */
export const stepBetween = (from: number, to: number) => ((to - from + SLOTS + 1) % SLOTS) - 1
