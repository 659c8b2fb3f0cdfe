// Converts between WGS-84, as phones report it, and GCJ-02, as used by Chinese maps. No imports: the demo school uses
// it, too.
const { PI, abs, cos, sin, sqrt } = Math

/** The Krasovsky ellipsoid. */
const AXIS = 6378245
const ECCENTRICITY_SQUARED = 0.006693421622965943

export function outOfChina(lng: number, lat: number): boolean {
  return lng < 72.004 || lng > 137.8347 || lat < 0.8293 || lat > 55.8271
}

function waves(x: number, along: number, long: number): number {
  const fine = 20 * sin(6 * PI * x) + 20 * sin(2 * PI * x)
  const middle = 20 * sin(PI * along) + 40 * sin((PI * along) / 3)
  const coarse = long * sin((PI * along) / 12) + 2 * long * sin((PI * along) / 30)
  return ((fine + middle + coarse) * 2) / 3
}

function transformLat(x: number, y: number): number {
  return -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * sqrt(abs(x)) + waves(x, y, 160)
}

function transformLng(x: number, y: number): number {
  return 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * sqrt(abs(x)) + waves(x, x, 150)
}

/** The offset in degrees to add to a WGS-84 position; 0 outside China. */
export function gcj02Offset(lng: number, lat: number): [lng: number, lat: number] {
  if (outOfChina(lng, lat)) return [0, 0]
  const angle = (lat * PI) / 180
  const flattening = 1 - ECCENTRICITY_SQUARED * sin(angle) ** 2
  const parallel = (AXIS / sqrt(flattening)) * cos(angle)
  const meridian = (AXIS * (1 - ECCENTRICITY_SQUARED)) / flattening ** 1.5
  return [
    (transformLng(lng - 105, lat - 35) * 180) / (parallel * PI),
    (transformLat(lng - 105, lat - 35) * 180) / (meridian * PI),
  ]
}
