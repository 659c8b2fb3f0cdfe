/*
 * Prepares a page's records for display as slides, with a resolved address, a poster and the kind
 * of medium, and translates easing names into CSS.
 */
import { isFileType } from '@/lib/file'
import { mediaAddress } from '../address'

export interface SlideRecord {
  url?: string
  /** Used if there is no `url`. */
  path?: string
  poster?: string
  [field: string]: unknown
}

export interface Slide extends SlideRecord {
  url: string
  poster: string
  isPicture: boolean
}

/** The items that can be shown: those with an address. */
export function slidesOf(list: SlideRecord[], domain?: string | null, cdn?: string | null): Slide[] {
  return list.flatMap((record) => {
    // An empty `url` also falls back to `path`.
    const url = mediaAddress(record.url || record.path, domain, cdn)
    if (!url) return []
    // The spread comes first, so the computed fields replace those of the record, while its other
    // fields are kept.
    return { ...record, url, poster: record.poster ?? '', isPicture: isFileType(url, 'image') }
  })
}

const EASINGS: Record<string, string> = {
  linear: 'linear',
  easeInCubic: 'cubic-bezier(0.32, 0, 0.67, 0)',
  easeOutCubic: 'cubic-bezier(0.33, 1, 0.68, 1)',
  easeInOutCubic: 'cubic-bezier(0.65, 0, 0.35, 1)',
}

export function timingOf(easing: string): string {
  // A name that isn't in the table gives the CSS default `ease`.
  return EASINGS[easing] ?? 'ease'
}
