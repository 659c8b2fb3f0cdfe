import { $base } from '@/config/base'
import { getFileName } from '@/lib/file'
import type { Lesson } from './record'

const DEFAULT_AVATAR = '/static/images/logo.png'

/** '' for any other extension, "MP4" included. */
function mp4Name(address: string): string {
  const [, , extension, name] = getFileName(address) || []
  return extension === 'mp4' ? name : ''
}

export function withDomain(path?: string): string {
  if (!path) return ''
  return path.startsWith('http') ? path : $base.baseUrl + path
}

/** An mp4 plays from the object store or the CDN; everything else stays on the service's domain. */
function getUrl(path?: string): string {
  const { baseUrl, obsUrl, cdnUrl } = $base
  const address = withDomain(path)
  if (!mp4Name(address)) return address
  const store = `${baseUrl}/obs`
  return address.startsWith(store) ? obsUrl + address.slice(store.length) : address.replace(baseUrl, cdnUrl)
}

/** The cover that the service cuts from an mp4. */
export function screenshotOf(video = ''): string {
  const name = mp4Name(video)
  return name && withDomain(`/uploads/screenshot/${name}-1.jpg`)
}

export const getPoster = ({ poster, url }: Lesson) => withDomain(poster) || screenshotOf(url)

export const getAvatar = (path?: string) => withDomain(path) || DEFAULT_AVATAR

/** A copy of the row with the addresses that the swiper loads. */
export function playable(row: Lesson): Lesson {
  const url = getUrl(row.video || row.url)
  return { ...row, url, poster: getPoster({ ...row, url }) }
}
