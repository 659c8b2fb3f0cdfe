/** The values of both handles; a slider with one handle uses the first. */
export type Pair = [first: number, second: number]

/** The start values. The first is only limited by `min`, the second only by `max`. */
export function startValues(value: number | number[], min: number, max: number): Pair {
  const [first = min, second] = [value].flat()
  return [Math.max(first, min), second === undefined ? max : Math.min(second, max)]
}

/** 0 to 1 along the track. */
export function placeOf(value: number, min: number, max: number): number {
  return max === min ? 0 : Math.min(Math.max((value - min) / (max - min), 0), 1)
}

export function valueAt(place: number, min: number, max: number): number {
  return Math.round(place * (max - min) + min)
}

/** The change by an arrow key. A vertical track starts at the top. */
export function stepOf(key: string, vertical: boolean): number {
  const forwards = ['ArrowRight', vertical ? 'ArrowDown' : 'ArrowUp']
  const backwards = ['ArrowLeft', vertical ? 'ArrowUp' : 'ArrowDown']
  return Number(forwards.includes(key)) - Number(backwards.includes(key))
}
