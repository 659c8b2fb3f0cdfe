import type { Component } from 'vue'
import { screenFile } from './config/screen-files'

type Load = () => Promise<{ default: Component }>

/**
 * The files of all screens, found by their routes. Files that begin with a capital letter are parts of other screens.
 * The home page is loaded with the app itself.
 */
const files: Record<string, Load> = import.meta.glob<{ default: Component }>([
  '/src/pages*/**/[a-z]*.vue',
  '!/src/pages/index/index.vue',
])

/** The gallery for developers, which shows the kit's components: "#/gallery", or "#/gallery?show=icons". */
const loadGallery = import.meta.env.DEV && (() => import('@/kit/gallery/index.vue'))

export function loadScreen(route: string): ReturnType<Load> {
  if (loadGallery && route === 'gallery') return loadGallery()
  return files[`/${screenFile(route)}`]()
}
