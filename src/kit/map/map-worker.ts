// A worker has none of the page's stand-ins.
import '@/runtime/stand-ins/language'
import 'maplibre-gl/dist/maplibre-gl-worker.mjs'
