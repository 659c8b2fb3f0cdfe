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

/** The menu's position within the area. `placement` is a value such as "top-start". */
export interface Placed {
  top: number
  left: number
  placement: string
}

/** In px. The distance between the point and the menu, with room for the triangle. */
const DISTANCE = 9
/** In px. How far the menu extends past the point. */
const OVERLAP = 15
/** In px. If the point is closer to a side edge than this, the menu opens away from that edge. */
const EDGE_ZONE = 150
const EDGE_GAP = 5

/** The area given as [top, right, bottom, left], or the whole window. */
export function areaOf(edges: number[], window: Size): Area {
  if (edges.length !== 4) return { top: 0, left: 0, ...window }
  const [top, right, bottom, left] = edges
  return { top, left, width: Math.max(0, right - left), height: Math.max(0, bottom - top) }
}

/** Limits a point to the area, with a gap at its edges. */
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

/** Calculates the menu's position. With "default", the placement depends on the point. */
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
