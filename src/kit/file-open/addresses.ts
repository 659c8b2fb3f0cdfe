import { $base } from '@/config/base'
import { getAutoUrl, getFileName } from '@/lib/file'
import { attempt } from '@/lib/utils'
import { plainName } from '@/runtime/files'
import { wide } from '../attach/text'

/** File types that may contain scripts. */
const ACTIVE = /\.(x?html?|shtml|xht|mhtml?|svgz?|xml|xslt?)$/i

const parsed = (address: string) => attempt(() => new URL(address), undefined)

export function withScheme(address: string): string {
  return /^https?:\/\//i.test(address) ? address : `http://${address}`
}

/** Whether a file's scripts would have the app's rights if it were opened as a page. */
export function runsAsApp(address: string): boolean {
  const { origin, pathname = '' } = parsed(address) ?? {}
  return origin === location.origin && ACTIVE.test(attempt(() => decodeURIComponent(pathname), pathname))
}

/** A file's address on the service itself, even if the given one is on the CDN. */
export function homeAddress(address: string, domain: string, cdn: string): string {
  const host = cdn.replace(/\/$/, '')
  const isThere = host !== '' && address.startsWith(`${host}/`)
  return withScheme(getAutoUrl(isThere ? address.slice(host.length) : address, domain))
}

/** In bytes. Phones allow 255 for a name, including its extension and the prefix of an unfinished file. */
const LONGEST_NAME = 200

/** A name without the characters that Android refuses, and short enough for every phone. */
function storable(name: string): string {
  const bytes = new TextEncoder().encode(plainName(name).replace(/[:*?"<>|]/g, wide))
  return new TextDecoder().decode(bytes.slice(0, LONGEST_NAME)).replace(/\uFFFD+$/, '')
}

/**
 * Where a download is stored: under the file's own name, in a folder named after its address. In a common folder, one
 * pupil's homework would be opened instead of another's with the same file name.
 */
export function placeOf(address: string, name = ''): { subpath: string; filename: string } {
  const steps = (parsed(address)?.pathname ?? address).split('/').map(storable)
  const [, stored = '', extension = ''] = getFileName(steps.pop()) || []
  const end = `.${extension}`
  const own = name.toLowerCase().endsWith(end.toLowerCase()) ? name.slice(0, -end.length) : name
  return {
    subpath: [...steps, stored].join('/'),
    filename: (storable(own.replace(/[\\/]/g, wide)) || stored) + end,
  }
}

/** The poster image that the service creates for each ".mp4" file. */
export function posterOf(
  address?: string | null,
  domain = $base.baseUrl,
  cdn = $base.cdns || $base.cdnUrl,
): string {
  const url = address ? getAutoUrl(address, domain, cdn) : ''
  const [, , extension, name] = getFileName(url) || []
  if (!url.startsWith('http') || extension !== 'mp4') return ''
  return getAutoUrl(`${domain}/uploads/screenshot/${name}-1.jpg`, domain, cdn)
}
