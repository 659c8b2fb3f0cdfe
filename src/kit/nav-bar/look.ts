import type { CSSProperties } from 'vue'
import { empty, toNumber, unit } from '@/lib/utils'

export interface BarLook {
  dark: boolean
  color: string
  background: string
  size: string | number
  height: string | number
  statusHeight: string | number
}

const LEAST_HEIGHT = 44
const LEAST_STATUS_HEIGHT = 20
/** In px. The total width of the items' own margins. */
const ITEM_MARGINS = 30

export function barHeight(height: string | number): number {
  return Math.max(toNumber(height) || 0, LEAST_HEIGHT)
}

/** The height of the status bar. `asked` only says whether to include it, not how high it is. */
export function statusHeight(asked: string | number, system: number): number {
  const counts = asked !== '' && Number.isFinite(toNumber(asked))
  return counts ? Math.max(system, LEAST_STATUS_HEIGHT) : LEAST_STATUS_HEIGHT
}

export function barColors({ dark, color, background }: BarLook): CSSProperties {
  return {
    color: empty(color) ? (dark ? '#fff' : '#333') : color,
    background: empty(background) ? (dark ? '#333' : '#FFF') : background,
  }
}

export function sideStyle(look: BarLook, side: 'marginLeft' | 'marginRight', margin: string): CSSProperties {
  const height = unit(barHeight(look.height))
  return {
    height,
    lineHeight: height,
    fontSize: unit(look.size),
    ...(margin && { [side]: unit(margin) }),
  }
}

/** The maximum width of the title beside its neighbours. */
export function fitTitle(windowWidth: number, [left, title, right]: number[]): number {
  return Math.trunc(Math.min(windowWidth - left - right - ITEM_MARGINS, title))
}
