/*
 * Turns the settings of a badge into its text, its visibility and its inline style. The functions
 * are pure and independent of each other, so a caller has to ask `isHidden` before it shows the
 * text.
 */
import type { CSSProperties } from 'vue'
import { empty, toNumber, unit } from '@/lib/utils'

export interface BadgeLook {
  type: string
  inverted: boolean
  isDot: boolean
  maxNum: number
  text: string | number
  scale: string | number
  absolute: boolean
  left: string | number
  right: string | number
  top: string | number
  bottom: string | number
  styles?: CSSProperties
}

const COLORS: Record<string, string> = {
  info: '#8f939c',
  primary: '#2979ff',
  success: '#18bc37',
  warning: '#f3a73f',
  error: '#e43d33',
}
const SIDES = ['left', 'right', 'top', 'bottom'] as const

export function shownText({ isDot, text, maxNum }: BadgeLook): string {
  if (isDot) return ''
  // The limit itself is still shown: with a `maxNum` of 99, 99 stays "99" and 120 becomes "99+".
  return toNumber(text) > maxNum ? `${maxNum}+` : String(text)
}

export function isHidden({ isDot, text }: BadgeLook): boolean {
  return !isDot && empty(text)
}

function place(look: BadgeLook): CSSProperties {
  // Only '' means "not given", so an offset of 0 counts. A single given side also drops the
  // default corner.
  const given = SIDES.filter((side) => look[side] !== '')
  if (!given.length) return { position: 'absolute', top: 0, right: 0 }
  return { position: 'absolute', ...Object.fromEntries(given.map((side) => [side, unit(look[side])])) }
}

/**
 * Later spreads win: the place overrides the basic look, and `styles` overrides everything. An
 * unknown type gets the error colour.
 */
export function badgeStyle(look: BadgeLook): CSSProperties {
  const color = COLORS[look.type] ?? COLORS.error
  return {
    ...(look.inverted
      ? { color, background: 'transparent', borderColor: 'transparent' }
      : { background: color }),
    // Based on the original text: "120" keeps the width of three characters, though "99+" is shown.
    minWidth: look.isDot ? undefined : `${0.5 * String(look.text).length + 1}em`,
    transform: toNumber(look.scale) === 1 ? undefined : `scale(${look.scale})`,
    ...(look.absolute ? place(look) : {}),
    ...look.styles,
  }
}
