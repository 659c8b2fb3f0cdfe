import type { Corner, Place } from '@/common/clock-in'
import type { Point } from '@/kit/map/shapes'
import type { Loose } from '@/store'
import { isPolygon } from './rule-texts'

/** A place suggested by the service. `distance` is in metres. */
export type NearbyPlace = { title: string; address: string; lng: Loose; lat: Loose; distance?: Loose }

/** An entry of the search history. `list` contains the places that were found. */
export type Search = { address: string; lng: Loose; lat: Loose; list?: NearbyPlace[] }

export const HERE = '当前位置'
export const USUAL_RANGE = 50
export const FEWEST_CORNERS = 3
const SMALLEST_RANGE = 10
/** In metres. How much smaller than the allowed range the circle on the map is. */
export const RIM = 5

const sixPlaces = (degrees: Loose) => Number(degrees).toFixed(6)

export const pointOf = ({ lng, lat }: Pick<Search, 'lng' | 'lat'>): Point => ({
  lng: Number(lng),
  lat: Number(lat),
})
export const toPoint = ({ longitude, latitude }: Corner) => pointOf({ lng: longitude, lat: latitude })
export const pointText = ({ lng, lat }: Point) => `经度${sixPlaces(lng)},纬度${sixPlaces(lat)}`

export const isSameSpot = (a: Pick<Search, 'lng' | 'lat'>, b: Pick<Search, 'lng' | 'lat'>) =>
  Number(a.lng) === Number(b.lng) && Number(a.lat) === Number(b.lat)

const centreOf = ({ longitude = NaN, latitude = NaN }: Place) => toPoint({ longitude, latitude })

/** The distance, rounded up to ten metres. */
export const roundedDistance = ({ distance }: NearbyPlace) => Math.ceil((Number(distance) || 0) / 10) * 10

export function proposedRange(place: NearbyPlace, location: Place[], confirmed = USUAL_RANGE): number {
  const known = location.find((one) => isSameSpot(centreOf(one), place))
  return known
    ? Math.max(SMALLEST_RANGE, Number(known.range) || 0)
    : Math.max(confirmed, roundedDistance(place))
}

export const isValidRange = (range: number, place: NearbyPlace) =>
  range >= Math.max(SMALLEST_RANGE, roundedDistance(place))

/** Converts a stored circle to the only place that its editor offers. */
export function toNearby({ name = '', longitude = 0, latitude = 0 }: Place): NearbyPlace {
  const [title, ...address] = name.split(',')
  return { title, address: address.join(','), lng: longitude, lat: latitude }
}

export function circleRecord({ title, address, lng, lat }: NearbyPlace, range: number): Place {
  return { name: `${title},${address}`, longitude: lng, latitude: lat, range: Math.trunc(range) }
}

export function polygonRecord(points: Point[]): Place {
  return { points: points.map(({ lng, lat }) => ({ longitude: sixPlaces(lng), latitude: sixPlaces(lat) })) }
}

const outline = ({ points = [] }: Place) => points.map(toPoint).map(pointText).join()

/** The position of a circle with this centre, or of this polygon, in the list; -1 if there is none. */
export function positionIn(location: Place[], record: Place): number {
  return location.findIndex((one) =>
    isPolygon(record) ? outline(one) === outline(record) : isSameSpot(centreOf(one), centreOf(record)),
  )
}

export const isUnchanged = (before: Place, record: Place) =>
  isPolygon(record) ? outline(before) === outline(record) : Number(before.range) === record.range

/** Adds a search to the history. The current position comes first, the latest search second. */
export function remembered(history: Search[], entry: Search): Search[] {
  if (entry.address === HERE) return [entry, ...history.filter(({ address }) => address !== HERE)]
  if (history.some((one) => isSameSpot(one, entry)))
    return history.map((one) => (isSameSpot(one, entry) && one.address !== HERE ? entry : one))
  return [...history.slice(0, 1), entry, ...history.slice(1)]
}
