const env = import.meta.env
const [lng, lat] = (env.VITE_MAP_CENTER || '118.5073,31.6894').split(',').map(Number)

/**
 * Settings of the map. They aren't in `$base`, since only few screens have a map. Coordinates and tiles are in GCJ-02.
 */
export const mapSettings = {
  tiles: (env.VITE_MAP_TILES || '').replace('{key}', encodeURIComponent(env.VITE_MAP_KEY || '')),
  center: { lng, lat },
}
