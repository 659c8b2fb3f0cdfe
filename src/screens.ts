import type { Component } from 'vue'
import { pagesConfig } from './config/routes'

type Load = () => Promise<{ default: Component }>

/**
 * A screen is a file at its route. Files that begin with a capital are parts of the screens beside them. The home page
 * comes with the app itself.
 */
const files: Record<string, Load | undefined> = import.meta.glob<{ default: Component }>([
  '/src/pages*/**/[a-z]*.vue',
  '!/src/pages/unwritten.vue',
  '!/src/pages/index/index.vue',
])

/** The few routes whose screen lies elsewhere. */
const elsewhere: Record<string, string | undefined> = {
  'uni_modules/qor-ui/pages/input': 'pages/input',
  'pages/platform/actionsheet': 'pages/error',
  'pages/platform/pdfviewer': 'pages_study/incourse/pdfviewer',
}

/** The kit's components in their states, for whoever develops: "#/gallery", or "#/gallery?show=icons". */
const loadGallery = import.meta.env.DEV && (() => import('@/kit/gallery/index.vue'))

export function loadScreen(route: string): ReturnType<Load> | undefined {
  if (loadGallery && route === 'gallery') return loadGallery()
  return files[`/src/${elsewhere[route] ?? route}.vue`]?.()
}

/** Stands in until the last screen is written. */
export const loadUnwritten: Load = () => import('@/pages/unwritten.vue')

/** The development server would have to translate each screen first. */
export const preload: Record<string, string[]> = import.meta.env.PROD
  ? Object.fromEntries(Object.entries(pagesConfig.preloadRule).map(([path, rule]) => [path, rule.packages]))
  : {}
