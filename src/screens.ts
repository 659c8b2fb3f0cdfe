import type { Component } from 'vue'
import { screenFile } from './config/screen-files'

type Load = () => Promise<{ default: Component }>

/**
 * A screen is a file at its route. Files that begin with a capital are parts of the screens beside them. The home page
 * comes with the app itself.
 */
const files: Record<string, Load> = import.meta.glob<{ default: Component }>([
  '/src/pages*/**/[a-z]*.vue',
  '!/src/pages/index/index.vue',
])

/** The kit's components in their states, for developers: "#/gallery", or "#/gallery?show=icons". */
const loadGallery = import.meta.env.DEV && (() => import('@/kit/gallery/index.vue'))

export function loadScreen(route: string): ReturnType<Load> {
  if (loadGallery && route === 'gallery') return loadGallery()
  return files[`/${screenFile(route)}`]()
}
