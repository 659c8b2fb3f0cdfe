/** Coordinates in degrees (GCJ-02). */
export interface Point {
  lng: number
  lat: number
}

export interface Circle extends Point {
  /** In metres. */
  radius: number
}

/** What touching the map does besides moving it: draw a shape of this kind, or drag the polygon's corners. */
export type Tool = '' | 'marker' | 'polygon' | 'circle' | 'edit'

export interface View {
  center: Point
  zoom: number
  pitch: number
  bearing: number
}

const METRES_PER_DEGREE = 111195
const SEGMENTS = 64

/** The corners as a closed ring of [lng, lat], as required by GeoJSON. */
export function ringOf(points: Point[]): number[][] {
  return [...points, points[0]].map(({ lng, lat }) => [Number(lng.toFixed(6)), Number(lat.toFixed(6))])
}

export function pointsOf(ring: number[][]): Point[] {
  return ring.slice(0, -1).map(([lng, lat]) => ({ lng, lat }))
}

export function outlineOf({ lng, lat, radius }: Circle): Point[] {
  const north = radius / METRES_PER_DEGREE
  const east = north / Math.cos((lat * Math.PI) / 180)
  return Array.from({ length: SEGMENTS }, (_, step) => {
    const angle = (2 * Math.PI * step) / SEGMENTS
    return { lng: lng + east * Math.cos(angle), lat: lat + north * Math.sin(angle) }
  })
}
