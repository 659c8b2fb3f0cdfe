/*
 * Works out what a progress ring shows for a percent. `ringOf` takes the arc's start and sweep
 * from the look, gets a sign from `signOf`, and lets that sign decide how much is filled and in
 * which colour. It uses the percent as given, so a caller that needs it within 0 to 100 runs
 * `clampPercent` first.
 */
import { getNumber } from '@/lib/str'
import { empty } from '@/lib/utils'

export interface RingLook {
  type: string
  showInfo: boolean
  status: string
  strokeColor: string
  strokeErrorColor: string
  strokeSuccessColor: string
  gapDegree: string | number
  gapPosition: string
}

export interface Ring {
  /** In degrees, clockwise from the right. */
  start: number
  sweep: number
  /** The filled part, in degrees. */
  done: number
  color: string
  sign: '' | 'tick' | 'cross'
  text: string
}

const WHOLE = 360
const DASHBOARD = { start: 135, sweep: 270 }
const STARTS: Record<string, number> = { bottom: 90, left: 180, top: 270, right: 360 }
const LEAST_STEP = 1

export function clampPercent(percent: string | number): number {
  return Math.min(Math.max(getNumber(percent), 0), 100)
}

/** Whether to redraw the ring. Small changes aren't worth it, except the last one. */
export function isWorthDrawing(percent: number, drawn: number): boolean {
  // From 40 to 40.5 is skipped, but 99.5 to 100 is drawn, or the ring would stop just short of
  // full.
  return Math.abs(percent - drawn) >= LEAST_STEP || (percent === 100 && drawn !== 100)
}

function signOf({ showInfo, status }: RingLook, percent: number): Ring['sign'] {
  if (!showInfo) return ''
  // Tested before the percent, so a failed ring at 100 gets the cross and not the tick.
  if (status === 'exception') return 'cross'
  return status === 'success' || percent === 100 ? 'tick' : ''
}

function usualColor(look: RingLook): string {
  if (!empty(look.strokeColor)) return look.strokeColor
  return look.status === 'exception' ? look.strokeErrorColor : look.strokeSuccessColor
}

export function ringOf(look: RingLook, percent: number): Ring {
  const gap = getNumber(look.gapDegree)
  const { start, sweep } =
    look.type === 'dashboard'
      ? DASHBOARD
      : { start: STARTS[look.gapPosition] ?? STARTS.top, sweep: gap > 0 ? gap : WHOLE }
  const sign = signOf(look, percent)
  // A tick fills the sweep and a cross empties it, whatever the percent. Without a sign, 50
  // percent of the dashboard's 270 degrees gives 135.
  const signed = {
    '': { share: percent, color: usualColor(look) },
    tick: { share: 100, color: look.strokeSuccessColor },
    cross: { share: 0, color: look.strokeErrorColor },
  }[sign]
  return {
    start,
    sweep,
    done: (signed.share * sweep) / 100,
    color: signed.color,
    sign,
    text: look.showInfo && !sign ? `${percent}%` : '',
  }
}
