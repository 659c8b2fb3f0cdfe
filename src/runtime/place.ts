/**
 * The phone's position. Coordinates are WGS-84; ask for the "location" permission first.
 *
 *   const { latitude, longitude } = await place.fix()
 *   const stop = place.watch(onFix, onError, { maximumAge: 10000 })
 */
import { shell } from './shell'

export interface Fix {
  latitude: number
  longitude: number
  /** In metres. */
  accuracy: number
  altitude?: number
}

interface FixOptions {
  /** How old a cached position may be, in ms. */
  maximumAge?: number
  timeout?: number
}

interface PlaceError {
  errMsg: string
}

interface Position {
  coords: Omit<Fix, 'altitude'> & { altitude: number | null }
}

type Degrees = number | string

const DEFAULTS = { enableHighAccuracy: true, maximumAge: 1000, timeout: 20000 }
const EARTH_RADIUS = 6371000
/** In metres. If only the approximate position is allowed, phones make it inaccurate by kilometres. */
const APPROXIMATE = 1000

function fixOf({ coords: { latitude, longitude, accuracy, altitude } }: Position): Fix {
  return { latitude, longitude, accuracy, altitude: altitude ?? undefined }
}

function failure(error: unknown): PlaceError {
  const reason = error instanceof Object && 'message' in error ? error.message : error
  return { errMsg: `getLocation:fail ${String(reason)}` }
}

/**
 * Error codes of the plugin after which the web view would fail as well: permission refused, or location service off.
 */
const REFUSALS = ['OS-PLUG-GLOC-0003', 'OS-PLUG-GLOC-0007', 'OS-PLUG-GLOC-0009']

/**
 * Whether the web view may find a position where the plugin failed, as on Android phones without Google's services. It
 * always asks for the exact position, so it isn't used if only the approximate one is allowed.
 */
function mayWebViewKnow(error: unknown): boolean {
  return shell.platform === 'android' && !REFUSALS.includes(String(Reflect.get(Object(error), 'code')))
}

function locateInWebView(options: PositionOptions): Promise<Position> {
  return new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, options))
}

function followInWebView(
  onPosition: (position: Position) => void,
  onError: (error: unknown) => void,
  options: PositionOptions,
): () => void {
  const id = navigator.geolocation.watchPosition(onPosition, onError, options)
  return () => navigator.geolocation.clearWatch(id)
}

const plugin = () => import('@capacitor/geolocation')

/** Whether the user allows the exact position. If not, requesting it would make Android ask again each time. */
async function isExactAllowed(): Promise<boolean> {
  const { Geolocation } = await plugin()
  const states = await Geolocation.checkPermissions().catch(() => undefined)
  return states?.coarseLocation !== 'granted' || states.location === 'granted'
}

async function locate(wanted: PositionOptions): Promise<Position> {
  if (!shell.hasPlugins) return locateInWebView(wanted)
  const { Geolocation } = await plugin()
  const options = { ...wanted, enableHighAccuracy: await isExactAllowed() }
  return Geolocation.getCurrentPosition(options).catch((error) => {
    if (options.enableHighAccuracy && mayWebViewKnow(error)) return locateInWebView(options)
    throw error
  })
}

async function follow(
  onPosition: (position: Position) => void,
  onError: (error: unknown) => void,
  wanted: PositionOptions,
): Promise<() => unknown> {
  if (!shell.hasPlugins) return followInWebView(onPosition, onError, wanted)
  const { Geolocation } = await plugin()
  const options = { ...wanted, enableHighAccuracy: await isExactAllowed() }
  let stopWebView: (() => void) | undefined
  const id = await Geolocation.watchPosition(options, (position, error) => {
    if (position) onPosition(position)
    else if (options.enableHighAccuracy && mayWebViewKnow(error))
      stopWebView ??= followInWebView(onPosition, onError, options)
    else onError(error)
  })
  return () => {
    stopWebView?.()
    return Geolocation.clearWatch({ id })
  }
}

/** Reads the position once. Rejects with a `PlaceError`. */
function fix(options: FixOptions = {}): Promise<Fix> {
  return locate({ ...DEFAULTS, ...options }).then(fixOf, (error) => Promise.reject(failure(error)))
}

/** Reports every new position. Returns the function that stops it, which also works before the first position. */
function watch(
  onFix: (fix: Fix) => void,
  onError?: (error: PlaceError) => void,
  options: FixOptions = {},
): () => void {
  let isStopped = false
  const report = (position: Position) => {
    if (!isStopped) onFix(fixOf(position))
  }
  const fail = (error: unknown) => {
    if (!isStopped) onError?.(failure(error))
  }
  const started = follow(report, fail, { ...DEFAULTS, ...options })
  started.catch(fail)
  return () => {
    isStopped = true
    started.then((stop) => stop()).catch(() => undefined)
  }
}

const radians = (degrees: Degrees) => (Number(degrees) * Math.PI) / 180

/** The distance in metres along the earth's surface, by the haversine formula. */
function getDistance(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees): number {
  const haversine = (from: Degrees, to: Degrees) => Math.sin((radians(to) - radians(from)) / 2) ** 2
  const narrowing = Math.cos(radians(lat1)) * Math.cos(radians(lat2))
  // For opposite points, rounding may give slightly more than 1.
  const a = Math.min(1, haversine(lat1, lat2) + narrowing * haversine(lng1, lng2))
  return EARTH_RADIUS * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a))
}

const isApproximate = ({ accuracy }: Pick<Fix, 'accuracy'>) => accuracy > APPROXIMATE

export const place = { fix, watch, isApproximate, getDistance }
