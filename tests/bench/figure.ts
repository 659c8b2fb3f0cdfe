/** One line of `npm run bench`. */
export interface Figure {
  what: string
  value: number
  unit: string
  /** the highest allowed value */
  budget?: number
}

export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}
