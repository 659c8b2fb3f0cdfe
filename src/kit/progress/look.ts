import { getNumber } from '@/lib/str'

interface ProgressLook {
  type: string
  status: string
  strokeWidth: string | number
  strokeColor: string
  strokeErrorColor: string
  strokeSuccessColor: string
  gapDegree: string | number
  gapPosition: string
}

/** Shows the outcome in place of the value. */
export type Outcome = '' | 'success' | 'exception'

/** The centre of the ring in its `viewBox`. */
const CENTRE = 50
const DASHBOARD_GAP = 75

export function valueOf(percent: unknown): number {
  return Math.min(Math.max(getNumber(percent) || 0, 0), 100)
}

export function outcomeOf(status: string, value: number): Outcome {
  if (status === 'success' || value === 100) return 'success'
  return status === 'exception' ? 'exception' : ''
}

export function colorOf(look: ProgressLook, value: number): string {
  const { strokeColor, strokeErrorColor, strokeSuccessColor } = look
  return { '': strokeColor, success: strokeSuccessColor, exception: strokeErrorColor }[
    outcomeOf(look.status, value)
  ]
}

export interface Ring {
  path: string
  /** The dash patterns of the track and of the progress. */
  track: string
  done: string
  offset: number
}

/** The direction from the centre to the start of the ring. */
const STARTS: Record<string, [x: number, y: number]> = {
  top: [0, -1],
  bottom: [0, 1],
  left: [-1, 0],
  right: [1, 0],
}

/** The ring's path: two half circles, starting at the centre of the opening. */
export function ringOf(look: ProgressLook, value: number): Ring {
  const isDashboard = look.type === 'dashboard'
  const radius = CENTRE - getNumber(look.strokeWidth) / 2
  const length = 2 * Math.PI * radius
  const gap = getNumber(look.gapDegree) || (isDashboard ? DASHBOARD_GAP : 0)
  const [x, y] =
    (isDashboard ? undefined : STARTS[look.gapPosition]) ?? STARTS[isDashboard ? 'bottom' : 'top']
  const half = (side: number) =>
    `a ${radius} ${radius} 0 1 1 ${-2 * x * radius * side} ${-2 * y * radius * side}`
  return {
    path: `M ${CENTRE} ${CENTRE} m ${x * radius} ${y * radius} ${half(1)} ${half(-1)}`,
    track: `${length - gap} ${length}`,
    done: `${(value / 100) * (length - gap)} ${length}`,
    offset: -gap / 2,
  }
}
