/** The address on a clock-in photo, and the position of the photo on the page. */
import { toText } from '@/lib/utils'

export interface Location {
  address?: string
  formatted_addresses?: { standard_address?: string }
  address_component?: { province?: string; city?: string; district?: string }
  date?: number | string
  pois?: { title?: string }[]
}

interface Size {
  width: number
  height: number
}

const MOST_PLACES = 6

/** Puts the region's names in front of the address, unless it already contains them. */
export function getAddress(text: string, parts: string[]): string {
  const rest = parts.reduce((left, part) => (left.startsWith(part) ? left.slice(part.length) : left), text)
  return text && parts.join('') + rest
}

export function readLocation({ address, formatted_addresses, address_component, pois }: Location) {
  const { province, city, district } = address_component ?? {}
  const parts = [province, city, district].map(toText).filter(Boolean)
  return {
    parts,
    address: getAddress(toText(formatted_addresses?.standard_address || address), parts),
    places: (pois ?? []).slice(0, MOST_PLACES).map(({ title }) => toText(title)),
  }
}

export function fitInto(page: Size, photo: Size): Size {
  const scale = Math.min(page.width / photo.width, page.height / photo.height)
  return { width: Math.round(photo.width * scale), height: Math.round(photo.height * scale) }
}
