/** The values of both handles; a slider with one handle uses the first. */
export type Pair = [first: number, second: number]

/** The initial values. The first one is only limited by `min`, the second only by `max`. */
export function startValues(value: number | number[], min: number, max: number): Pair {
  const [first = min, second] = [value].flat()
  return [Math.max(first, min), second === undefined ? max : Math.min(second, max)]
}

/** The position of a value on the track, from 0 to 1. */
export function placeOf(value: number, min: number, max: number): number {
  return max === min ? 0 : Math.min(Math.max((value - min) / (max - min), 0), 1)
}

export function valueAt(place: number, min: number, max: number): number {
  return Math.round(place * (max - min) + min)
}

/** How much an arrow key changes the value. A vertical track starts at the top. */
export function stepOf(key: string, vertical: boolean): number {
  const forwards = ['ArrowRight', vertical ? 'ArrowDown' : 'ArrowUp']
  const backwards = ['ArrowLeft', vertical ? 'ArrowUp' : 'ArrowDown']
  return Number(forwards.includes(key)) - Number(backwards.includes(key))
}
