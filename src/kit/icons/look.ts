/*
 * Turns an icon's look into two inline styles, one for the container and one for the glyph inside.
 * Empty values become undefined, so they set nothing. In both, the caller's extra styles are
 * spread last and win.
 */
import type { CSSProperties } from 'vue'
import { empty, parse, unit } from '@/lib/utils'
import { cssLength } from '../length'

export interface IconLook {
  color?: string | null
  size?: string | number
  iconsize?: string | number
  bold?: string | number
  margin?: string | number | null
  padding?: string | number | null
  filter?: boolean
  flex?: string | null
  rotate?: string | number
  scale?: string | number
  flip?: string
  border?: string
  fontFamily?: string
  styles?: CSSProperties
  containerStyles?: CSSProperties | string
}

/**
 * The words accepted before the colon in `border`.
 */
const BORDERS: Record<string, keyof CSSProperties> = {
  top: 'borderTop',
  bottom: 'borderBottom',
  left: 'borderLeft',
  right: 'borderRight',
  all: 'border',
}
const MIRRORS: Record<string, string> = { x: 'scaleX(-1)', y: 'scaleY(-1)' }

/**
 * A known `flip` replaces the rotation: rotate 45, flip 'x' and scale 2 give 'scaleX(-1)
 * scale(2)'.
 */
function transform({ rotate, scale, flip = '' }: IconLook): string | undefined {
  const angle = typeof rotate === 'number' ? `${rotate}deg` : rotate
  const turn = MIRRORS[flip] ?? (empty(rotate) ? '' : `rotate(${angle})`)
  const size = empty(scale) ? '' : `scale(${scale})`
  return `${turn} ${size}`.trim() || undefined
}

/**
 * 'bottom:2 solid red' gives borderBottom '2px solid red', and 'all' without a line gives '1px
 * solid'. An unknown side adds no key.
 */
function borderLine(border = ''): CSSProperties {
  const [side, line] = border.split(':')
  return Object.hasOwn(BORDERS, side) ? { [BORDERS[side]]: unit(line || '1px solid') } : {}
}

const text = (value?: string | null) => (empty(value) ? undefined : (value ?? undefined))

/**
 * With `filter`, the container inherits the surrounding colour, and the CSS filter then works on
 * that.
 */
export function containerStyle(look: IconLook): CSSProperties {
  return {
    ...(look.flex === 'row' || look.flex === 'column'
      ? { flexDirection: look.flex, alignItems: 'center' }
      : {}),
    color: look.filter ? 'inherit' : text(look.color),
    fontWeight: empty(look.bold) ? undefined : look.bold,
    fontSize: cssLength(look.size),
    transform: transform(look),
    margin: cssLength(look.margin),
    padding: cssLength(look.padding),
    filter: look.filter ? 'grayscale(1) contrast(999) invert(1)' : undefined,
    ...borderLine(look.border),
    ...parse<CSSProperties>(look.containerStyles, {}),
  }
}

/**
 * With `filter`, the glyph sets no colour of its own, so it takes the one that the container
 * inherits.
 */
export function glyphStyle(look: IconLook): CSSProperties {
  return {
    fontSize: cssLength(look.iconsize),
    color: look.filter ? undefined : text(look.color),
    fontFamily: text(look.fontFamily),
    ...look.styles,
  }
}
