import type { CSSProperties } from 'vue'
import { cssLength } from '../length'

interface Shape {
  width: string | number
  /** Used if there is no ratio. */
  height: string | number
  /** A ratio such as "16:9", or "fill" to fill the container. */
  ratio: string
}

export interface VideoLook extends Shape {
  radius: string | number
  styles: CSSProperties
}

const USUAL_RATIO = '16 / 10'
const LEAST_HEIGHT = '200px'

function aspectOf(ratio: string): string | undefined {
  const parts = ratio.split(':')
  return parts.length === 2 && parts.every((part) => Number(part) > 0) ? parts.join(' / ') : undefined
}

/** The style of the video's box. It has its size before anything is loaded, so that the page doesn't jump. */
export function shapeStyle({ width, height, ratio }: Shape): CSSProperties {
  if (ratio === 'fill') return { width: '100%', height: '100%' }
  const aspectRatio = aspectOf(ratio)
  const own = height === 'auto' ? undefined : cssLength(height)
  if (own && !aspectRatio) return { width: cssLength(width), height: own }
  return { width: cssLength(width), aspectRatio: aspectRatio ?? USUAL_RATIO }
}

/** The video's style. Controls need space, so it is only made lower if that is requested. */
export function videoStyle({ radius, styles, ...shape }: VideoLook): CSSProperties {
  return { minHeight: LEAST_HEIGHT, ...shapeStyle(shape), borderRadius: cssLength(radius), ...styles }
}
