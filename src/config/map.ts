const env = import.meta.env
const [lng, lat] = (env.VITE_MAP_CENTER || '118.5073,31.6894').split(',').map(Number)

/** Apart from `$base`, since only screens with a map need it. Coordinates and tiles are GCJ-02. */
export const mapSettings = {
  tiles: (env.VITE_MAP_TILES || '').replace('{key}', encodeURIComponent(env.VITE_MAP_KEY || '')),
  center: { lng, lat },
}
