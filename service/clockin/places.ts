/*
 * Measures how far a phone is from the places of a rule, and names the places around it. Positions
 * from requests are first brought to GCJ-02 by positionOf, so that they can be compared with
 * stored places and landmarks. A place is either a polygon or a circle, and beyond takes the
 * smallest distance to one of them, with 0 meaning inside. The same function decides which nearby
 * places getLocation offers. Places are stored as the JSON text from checkedLocation, which beyond
 * parses again.
 */
import { gcj02Offset } from '../../src/lib/gcj02.ts'
import { foundInMySchool, records, refuse, text, whole } from '../core/index.ts'
import type { Family, Fields } from '../core/index.ts'
import type { ClockRule } from './tables.ts'

/** A position in GCJ-02, as everywhere here. */
export interface Point {
  lng: number
  lat: number
}

const METRES_PER_DEGREE = 111195
const NEARBY = 400
const SAME_QUARTER = 3000
const SMALLEST_RANGE = 10

const landmark = (title: string, address: string, lng: number, lat: number) => ({ title, address, lng, lat })

export const CAMPUS = landmark('青禾实验学校', '学府路101号', 118.5073, 31.6894)
export const INSTITUTE = landmark('市教师发展中心', '湖东路56号', 118.5312, 31.7021)
export const CITY_BUREAU = landmark('青禾市教育体育局', '政务路3号', 118.5214, 31.6957)
export const DISTRICT_BUREAU = landmark('临溪区教育体育局', '临溪大道12号', 118.4903, 31.6812)

/** The places known to the demo's map service. */
const LANDMARKS = [
  CAMPUS,
  landmark('青禾实验学校南门', '学府路101号', 118.5074, 31.6886),
  landmark('青禾实验学校体育馆', '学府路101号校园东侧', 118.5086, 31.6898),
  landmark('青禾实验学校宿舍楼', '学府路101号校园北侧', 118.5067, 31.6906),
  landmark('学府路公交站', '学府路与文昌路交叉口', 118.5109, 31.6881),
  landmark('文昌书店', '文昌路18号', 118.5116, 31.6893),
  INSTITUTE,
  CITY_BUREAU,
  DISTRICT_BUREAU,
  landmark('市图书馆', '湖东路72号', 118.5325, 31.7028),
  landmark('市青少年活动中心', '滨江大道9号', 118.4861, 31.6755),
]

/**
 * Text that doesn't start with a number becomes NaN, which fails both comparisons and so gives
 * undefined, like a coordinate out of range.
 */
export function pointOf(lng: unknown, lat: unknown): Point | undefined {
  const point = { lng: parseFloat(text(lng)), lat: parseFloat(text(lat)) }
  return Math.abs(point.lng) <= 180 && Math.abs(point.lat) <= 90 ? point : undefined
}

/** The distance east and north in metres, ignoring the earth's curvature, which doesn't matter around a school. */
function seenFrom(origin: Point, { lng, lat }: Point): [east: number, north: number] {
  // Meridians converge towards the poles, so a degree east is shorter than a degree north: at
  // latitude 31.69, 0.001 degrees are about 95 m east but 111 m north.
  const narrowing = Math.cos((origin.lat * Math.PI) / 180)
  return [(lng - origin.lng) * narrowing * METRES_PER_DEGREE, (lat - origin.lat) * METRES_PER_DEGREE]
}

const metres = (from: Point, to: Point) => Math.hypot(...seenFrom(from, to))

/**
 * Works with the point as the origin. A ray to the east that crosses the outline an odd number of
 * times means the point is inside.
 */
function beyondPolygon(point: Point, corners: Point[]): number {
  let isInside = false
  let nearest = Infinity
  corners.forEach((corner, index) => {
    const [x1, y1] = seenFrom(point, corner)
    // The remainder joins the last corner to the first, so the outline needn't repeat its start.
    const [x2, y2] = seenFrom(point, corners[(index + 1) % corners.length]!)
    const [dx, dy] = [x2 - x1, y2 - y1]
    // An edge counts if its ends lie on different sides of the ray's line and it crosses east of
    // the point. The first test also rules out a division by zero, as dy can't be 0 then.
    if (y1 > 0 !== y2 > 0 && x1 - (y1 * dx) / dy > 0) isInside = !isInside
    // The fraction of the edge at which it is closest to the point, limited to its ends. From (-3,
    // 4) to (3, 4) it is 18 / 36 = 0.5, so the distance is 4. Two equal corners give 0 / 0, which
    // becomes 0.
    const along = Math.max(0, Math.min(1, -(x1 * dx + y1 * dy) / (dx * dx + dy * dy) || 0))
    nearest = Math.min(nearest, Math.hypot(x1 + along * dx, y1 + along * dy))
  })
  return isInside ? 0 : nearest
}

const cornersOf = (place: Fields) =>
  records(place.points).flatMap((corner) => pointOf(corner.longitude, corner.latitude) ?? [])

/**
 * Corners take precedence over a centre. For a circle, 250 m from the centre with a range of 200
 * leaves 50; without a valid centre the place is out of reach.
 */
function beyondPlace(point: Point, place: Fields): number {
  const corners = cornersOf(place)
  if (corners.length) return beyondPolygon(point, corners)
  const centre = pointOf(place.longitude, place.latitude)
  return centre ? Math.max(0, metres(point, centre) - whole(place.range)) : Infinity
}

/** The distance in metres from a point to the rule's nearest place; 0 if it is inside one. */
export function beyond(rule: ClockRule, point: Point): number {
  // Rounding up keeps a point just outside from becoming 0, which callers take as inside.
  return Math.ceil(Math.min(...records(rule.location).map((place) => beyondPlace(point, place))))
}

/** Checks the places, and returns the JSON text to store. */
export function checkedLocation(location: unknown): string {
  const places = records(location)
  const isSound = (place: Fields) =>
    records(place.points).length
      ? cornersOf(place).length >= 3
      : pointOf(place.longitude, place.latitude) && whole(place.range) >= SMALLEST_RANGE
  if (!places.length || !places.every(isSound)) refuse('请设置有效的打卡位置')
  return JSON.stringify(places)
}

function positionOf(params: Fields): Point {
  const { lng, lat } = pointOf(params.lng, params.lat) ?? refuse('位置信息不正确')
  // Positions already in GCJ-02 must not be shifted a second time.
  const [east, north] = params.provider === 'gcj02' ? [0, 0] : gcj02Offset(lng, lat)
  return { lng: Number((lng + east).toFixed(6)), lat: Number((lat + north).toFixed(6)) }
}

/** The places near a position, nearest first. If there are none, the position itself is returned. */
function placesNear(position: Point, accepts: (place: Point) => boolean = () => true) {
  const all = LANDMARKS.map((place) => ({ ...place, distance: Number(metres(position, place).toFixed(1)) }))
  all.sort((a, b) => a.distance - b.distance)
  const near = all.filter((place) => place.distance <= NEARBY && accepts(place))
  if (near.length) return near
  const address = `经度${position.lng} 纬度${position.lat}`
  // The list is sorted, so its first entry is the nearest landmark, which lends its name up to
  // 3000 m away.
  const title = all[0]!.distance <= SAME_QUARTER ? `${all[0]!.title}附近` : '未命名地点'
  return [{ title, address, ...position, distance: 0 }]
}

export const places: Family = {
  'GET /Electronic.Clockin/getLocation': ({ params, member, school }) => {
    const position = positionOf(params)
    if (!whole(params.clockinid)) return placesNear(position)
    const rule = foundInMySchool(school.clockin.rules, params.clockinid, member, '打卡规则不存在')
    // A distance of 0 means that the phone is inside, so the negations below compare sides rather
    // than metres.
    const dist = beyond(rule, position)
    // The chosen place is stored with the punch, so only offer places on the same side of the fence as the phone.
    return placesNear(position, (place) => !beyond(rule, place) === !dist).map(
      ({ title, lng, lat, distance }) => ({ title, lng, lat, dist, dist2: `${Math.round(distance)}米` }),
    )
  },

  'GET /Base/getLocationByAddress': ({ params }) => {
    const wanted = text(params.address).trim() || refuse('请输入地址')
    // Matches part of a title or address, and the first landmark in the list wins: 学府路101号 finds
    // the campus, not its south gate.
    const match = LANDMARKS.find(({ title, address }) => `${title} ${address}`.includes(wanted))
    return match ? { location: { lng: match.lng, lat: match.lat } } : {}
  },
}
