import type { CSSProperties } from 'vue'
import { empty, toNumber, unit } from '@/lib/utils'
import { cssLength } from '../length'

export interface Size {
  width: number
  height: number
}

export interface ImageLook {
  mode: string
  width: string | number
  height: string | number
  ratio: string
  radius: string | number
  border?: string | null
  margin?: string | number | null
  padding?: string | number | null
  filters: string
  styles?: CSSProperties
}

/** The width to assume for a picture that has none. */
const USUAL_WIDTH = 320
const USUAL_RATIO: Size = { width: 4, height: 3 }
const WHOLE = '100%'

const FITS: Record<string, CSSProperties['objectFit']> = {
  scaleToFill: 'fill',
  widthFix: 'fill',
  heightFix: 'fill',
  aspectFit: 'contain',
  aspectFill: 'cover',
}

const FILTERS: Record<string, string> = {
  a: 'grayscale(1)',
  b: 'sepia(0.8)',
  c: 'invert(1)',
  d: 'brightness(1.25)',
  e: 'contrast(1.4)',
  f: 'saturate(1.7)',
  g: 'hue-rotate(180deg)',
  h: 'blur(3px)',
}

/** Splits "min,max". Undefined for a single length. */
function rangeOf(value: string | number): (string | undefined)[] | undefined {
  const parts = String(value).split(',')
  return parts.length > 1 ? parts.map((part) => cssLength(part.trim())) : undefined
}

/** Parses a ratio such as "3:2", or "1" for a square. Undefined if a part is missing or 0. */
function givenRatio(ratio: string): Size | undefined {
  const [width = NaN, height = width] = ratio.split(':').map((part) => toNumber(part))
  return width > 0 && height > 0 ? { width, height } : undefined
}

function widthStyle({ mode, width }: ImageLook): CSSProperties {
  const range = rangeOf(width)
  if (range) return { width: unit(USUAL_WIDTH), minWidth: range[0], maxWidth: range[1] }
  return { width: mode === 'heightFix' && width === WHOLE ? 'auto' : cssLength(width) }
}

function heightStyle({ mode, height, ratio }: ImageLook, natural?: Size): CSSProperties {
  const range = rangeOf(height)
  if (range) {
    // The ratio never makes a small picture higher than its own height.
    const most = [range[1], givenRatio(ratio) && natural && unit(natural.height)].filter(Boolean)
    return { minHeight: range[0], maxHeight: most.length > 1 ? `min(${most.join(', ')})` : most[0] }
  }
  return { height: mode === 'widthFix' && height === WHOLE ? 'auto' : cssLength(height) }
}

/**
 * The style of the picture's box, which has its size before the picture is loaded. Whatever isn't given follows from
 * the ratio, or from the picture's own, depending on the mode.
 */
export function boxStyle(look: ImageLook, natural?: Size): CSSProperties {
  const own = /Fix$/.test(look.mode) ? natural : undefined
  const { width, height } = givenRatio(look.ratio) ?? own ?? USUAL_RATIO
  return {
    ...widthStyle(look),
    ...heightStyle(look, natural),
    aspectRatio: `${width} / ${height}`,
    margin: cssLength(look.margin),
    // The padding is a transparent border, since the picture fills the whole padding box.
    border: empty(look.padding) ? undefined : 'solid transparent',
    borderWidth: cssLength(look.padding),
    // The border is added to a fixed size, so that it doesn't make the picture smaller.
    boxSizing: String(look.width).endsWith('%') ? undefined : 'content-box',
    borderRadius: cssLength(look.radius),
  }
}

export function pictureStyle(look: ImageLook): CSSProperties {
  return {
    objectFit: FITS[look.mode] ?? 'none',
    borderRadius: cssLength(look.radius),
    border: empty(look.border) ? undefined : (look.border ?? undefined),
    filter: FILTERS[look.filters],
    ...look.styles,
  }
}
