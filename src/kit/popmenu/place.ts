/** In px. */
interface Size {
  width: number
  height: number
}

export interface Area extends Size {
  top: number
  left: number
}

interface Point {
  x: number
  y: number
}

/** Position within the area; `placement` is such as "top-start". */
export interface Placed {
  top: number
  left: number
  placement: string
}

/** Between the point and the menu; leaves room for the triangle. */
const DISTANCE = 9
/** How far the menu extends past the point. */
const OVERLAP = 15
/** Closer to a side edge than this, the menu opens away from it. */
const EDGE_ZONE = 150
const EDGE_GAP = 5

/** The area as [top, right, bottom, left], or the whole window. */
export function areaOf(edges: number[], window: Size): Area {
  if (edges.length !== 4) return { top: 0, left: 0, ...window }
  const [top, right, bottom, left] = edges
  return { top, left, width: Math.max(0, right - left), height: Math.max(0, bottom - top) }
}

/** Clamps a point to the area less a gap. */
export function keepOff({ x, y }: Point, gap: number, { width, height }: Size): Point {
  const keep = (at: number, room: number) => Math.max(gap, Math.min(at, room - gap))
  return { x: keep(x, width), y: keep(y, height) }
}

function choosePlacement({ x, y }: Point, { width, height }: Size): string {
  const side = y <= height / 2 ? 'top' : 'bottom'
  if (x < EDGE_ZONE) return `${side}-start`
  return x > width - EDGE_ZONE ? `${side}-end` : `${side}-center`
}

function keepInside(start: number, size: number, room: number): number {
  const shown = Math.max(0, start)
  return shown + size >= room ? room - EDGE_GAP - size : shown
}

/** The menu's position. The placement "default" is chosen from the point. */
export function placeMenu(menu: Size, point: Point, area: Size, wanted = 'default'): Placed {
  const placement = wanted === 'default' ? choosePlacement(point, area) : wanted
  const [side, along] = placement.split('-')
  const tops: Record<string, number> = {
    top: point.y + DISTANCE,
    bottom: point.y - DISTANCE - menu.height,
  }
  const lefts: Record<string, number> = {
    start: point.x - OVERLAP,
    center: point.x + OVERLAP - menu.width / 2,
    end: point.x + OVERLAP - menu.width,
  }
  const isKnown = side in tops && along in lefts
  return {
    top: keepInside(isKnown ? tops[side] : point.y, menu.height, area.height),
    left: keepInside(isKnown ? lefts[along] : point.x, menu.width, area.width),
    placement,
  }
}
