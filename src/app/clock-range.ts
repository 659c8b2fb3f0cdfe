import type { Corner, Place } from '@/common/clock-in'
import { accAdd, accDiv, accFixed, accSum } from '@/lib/decimal'
import { gcj02Offset, outOfChina } from '@/lib/gcj02'
import { place } from '@/runtime/place'

/** In metres. How inaccurate a position may be. The service makes the final decision. */
const TOLERANCE = 50

export function wgs84ToGcj02(lng: number, lat: number, decimals = 0): [lng: number, lat: number] {
  if (outOfChina(lng, lat)) return [lng, lat]
  const [east, north] = gcj02Offset(lng, lat)
  const rounded = (value: number) => (decimals > 0 ? Number(accFixed(value, decimals)) : value)
  return [rounded(accAdd(lng, east)), rounded(accAdd(lat, north))]
}

/** The circle around a polygon: its centre is the mean of the corners, and it reaches the farthest one. */
export function getPolygonCenter(points: Corner[]) {
  const mean = (axis: keyof Corner) =>
    accFixed(accDiv(accSum(...points.map((point) => point[axis])), points.length), 6)
  const [latitude, longitude] = [mean('latitude'), mean('longitude')]
  const distances = points.map((point) =>
    place.getDistance(latitude, longitude, point.latitude, point.longitude),
  )
  return { latitude, longitude, range: Math.trunc(Math.max(...distances)) }
}

/** Whether a position is close enough to one of the places to try clocking in. */
export function isInRange(fix: Corner, places: Place[]): boolean {
  const [lng, lat] = wgs84ToGcj02(Number(fix.longitude), Number(fix.latitude), 6)
  return places
    .map((one) => (one.points?.length ? getPolygonCenter(one.points) : one))
    .some(
      ({ latitude = NaN, longitude = NaN, range }) =>
        place.getDistance(lat, lng, latitude, longitude) <= Number(range) + TOLERANCE,
    )
}
