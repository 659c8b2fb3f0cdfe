import { $base } from '@/config/base'
import { getAutoUrl, getFileName } from '@/lib/file'
import { attempt } from '@/lib/utils'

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

/** The folder on the phone for a file. Files of the same name in different folders on the service are kept apart. */
export function folderOf(address: string): string {
  return parsed(address)?.pathname.split('/').slice(1, -1).join('/') ?? ''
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
