// Workers don't have the built-ins that the page has added for old browsers, so load them here as well.
import '@/runtime/stand-ins/language'
import 'maplibre-gl/dist/maplibre-gl-worker.mjs'
