import { empty } from '@/lib/utils'
import type { Track } from '../audio-list/tracks'
import type { SlideRecord } from '../video-swiper/slides'

export type MediaItem = SlideRecord & { url: string; id: unknown; poster: string }
export type AudioItem = Track & { src: string; id: unknown }

/** A file to open: an address, or a record with one. */
export type Entry = string | EntryRecord

interface EntryRecord {
  url?: string
  path?: string
  src?: string
  id?: unknown
  poster?: string
  [field: string]: unknown
}

/** The item to start with, by position or address. */
export type Wanted = number | string | null | undefined

const recordOf = (entry: Entry): EntryRecord => (typeof entry === 'string' ? { url: entry } : entry)

export function mediaItem(
  entry: Entry,
  index: number,
  { map, posterOf }: { map(address: string): string; posterOf(address: string): string },
): MediaItem {
  const record = recordOf(entry)
  const address = record.url || record.path || record.src
  const url = address ? map(address) : ''
  return { ...record, url, id: record.id ?? index, poster: record.poster || posterOf(url) }
}

export function audioItem(entry: Entry, index: number, map: (address: string) => string): AudioItem {
  const record = recordOf(entry)
  const address = record.src || record.url || record.path
  return { ...record, src: address ? map(address) : '', id: record.id ?? index, poster: record.poster ?? '' }
}

/** Whether two addresses are the same file. They may have different hosts. */
const isSameFile = (one: string, other: string) => one !== '' && (one.endsWith(other) || other.endsWith(one))

/** The position of the wanted item, after others were removed from the list; 0 if it isn't there. */
export function placeOf<T>(wanted: Wanted, all: T[], kept: T[], addressOf: (item: T) => string): number {
  const text = String(wanted ?? '').trim()
  const item = /^\d*$/.test(text) ? all[Number(text)] : all.find((one) => isSameFile(addressOf(one), text))
  return item === undefined ? 0 : Math.max(kept.indexOf(item), 0)
}

interface Rules<T> {
  read(entry: Entry, index: number): T
  addressOf(item: T): string
  suits(address: string): boolean
  /** The messages for an empty list, for something that isn't a list, and for unsuitable items. */
  words: [string, string, string]
}

/** The items to show, and the one to start with; or the message if there is nothing to show. */
export function arrange<T>(
  list: string | Entry[] | null | undefined,
  wanted: Wanted,
  { read, addressOf, suits, words: [nothing, noList, unsuitable] }: Rules<T>,
): { items: T[]; current: number } | string {
  if (empty(list)) return nothing
  const entries = typeof list === 'string' ? list.split(',').filter(Boolean) : list
  if (!Array.isArray(entries)) return noList
  const all = entries.map(read)
  const items = all.filter(addressOf)
  if (!items.length) return nothing
  if (!items.every((item) => suits(addressOf(item)))) return unsuitable
  return { items, current: placeOf(wanted, all, items, addressOf) }
}
