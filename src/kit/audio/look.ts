/*
 * Turns a player's look, length and status into inline styles, plus the icon's angle and the
 * progress in percent. `boxStyle` is the centre: it adds the bubble or tile styles for the mode,
 * then margin, border and visibility, and the caller's own styles last. Everything here is
 * computed from the arguments alone.
 */
import type { CSSProperties } from 'vue'
import { unit } from '@/lib/utils'
import { cssLength } from '../length'

export type SoundMode = 'normal' | 'mini' | 'trumpet'
/** The direction in which the loudspeaker icon points. */
export type Direction = 'right' | 'left' | 'top' | 'bottom' | ''

export interface SoundLook {
  mode: SoundMode
  margin?: string | number | null
  border?: string
  hidden?: boolean
  styles?: CSSProperties
  controls?: boolean
  poster?: string
  size?: string | number
  direction?: Direction
  bgcolor?: string
  color?: string
}

/** The width of the shortest bubble, in 1/750 of the page's width. */
const BUBBLE_START = 150
const BUBBLE_PER_SECOND = 10
const BUBBLE_END = 520
const STATUS_LENGTH = '7em'
/**
 * Takes effect on pages narrower than 300px, where 150/750 of the width is less than 60px.
 */
const SHORTEST_BUBBLE = '60px'
const SMALLEST_WITH_CONTROLS = '5em'

const ANGLES: Record<Direction, number> = { right: 0, top: 90, left: 180, '': 180, bottom: 270 }

export const isUpright = (direction?: Direction) => direction === 'top' || direction === 'bottom'

export function bubbleLength(seconds: number, status: string): string {
  // A status text needs a fixed width, whatever the sound's length.
  if (status) return STATUS_LENGTH
  const size = Math.min(BUBBLE_START + BUBBLE_PER_SECOND * Math.trunc(seconds), BUBBLE_END)
  return `calc(${size} * var(--rpx))`
}

function bubbleStyle(look: SoundLook, seconds: number, status: string): CSSProperties {
  const size = bubbleLength(seconds, status)
  const ground: CSSProperties = { background: look.bgcolor, color: look.color }
  if (isUpright(look.direction)) {
    const flexDirection = look.direction === 'bottom' ? 'column-reverse' : 'column'
    return { ...ground, flexDirection, height: size, minHeight: SHORTEST_BUBBLE }
  }
  // A missing or empty direction counts as left, as it does in `speakerAngle`.
  const flexDirection = look.direction === 'right' ? 'row' : 'row-reverse'
  return { ...ground, flexDirection, width: size, minWidth: SHORTEST_BUBBLE }
}

function tileStyle({ size, controls, poster }: SoundLook): CSSProperties {
  const least = controls ? SMALLEST_WITH_CONTROLS : undefined
  return {
    width: unit(size),
    height: unit(size),
    minWidth: least,
    minHeight: least,
    border: poster ? undefined : '1px solid var(--line)',
  }
}

/**
 * Later entries win, so `styles` can override everything, even `display: none`. An empty border is
 * left out, or it would erase the tile's default line.
 */
export function boxStyle(look: SoundLook, seconds: number, status: string): CSSProperties {
  const border = cssLength(look.border)
  return {
    ...(look.mode === 'trumpet' && bubbleStyle(look, seconds, status)),
    ...(look.mode === 'mini' && tileStyle(look)),
    margin: cssLength(look.margin),
    ...(border && { border }),
    ...(look.hidden && { display: 'none' }),
    ...look.styles,
  }
}

/** The rotation of the loudspeaker icon, which is drawn pointing right. */
export const speakerAngle = (direction: Direction = '') => ANGLES[direction] ?? ANGLES.left

/**
 * Rounds up, so 1 of 300 seconds already shows 1. An unknown length of 0 gives 0 instead of a
 * division by zero.
 */
export function donePercent(position: number, duration: number): number {
  return duration > 0 ? Math.min(Math.ceil((100 * position) / duration), 100) : 0
}
