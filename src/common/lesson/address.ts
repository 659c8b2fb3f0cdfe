/** The addresses of a lesson's video, cover and author's picture. */
import { $base } from '@/config/base'
import { getFileName } from '@/lib/file'
import type { Lesson } from './record'

const DEFAULT_AVATAR = '/static/images/logo.png'

/** The file's name without its extension; '' unless that is "mp4" in lower case. */
function mp4Name(address: string): string {
  const [, , extension, name] = getFileName(address) || []
  return extension === 'mp4' ? name : ''
}

export function withDomain(path?: string): string {
  if (!path) return ''
  return path.startsWith('http') ? path : $base.baseUrl + path
}

/** MP4 files are played from the object store or the CDN, others from the service. */
function getUrl(path?: string): string {
  const { baseUrl, obsUrl, cdnUrl } = $base
  const address = withDomain(path)
  if (!mp4Name(address)) return address
  const store = `${baseUrl}/obs`
  return address.startsWith(store) ? obsUrl + address.slice(store.length) : address.replace(baseUrl, cdnUrl)
}

/** The cover picture that the service creates for an MP4 file. */
export function screenshotOf(video = ''): string {
  const name = mp4Name(video)
  return name && withDomain(`/uploads/screenshot/${name}-1.jpg`)
}

export const getPoster = ({ poster, url }: Lesson) => withDomain(poster) || screenshotOf(url)

export const getAvatar = (path?: string) => withDomain(path) || DEFAULT_AVATAR

/** A copy of the lesson with full addresses of its video and cover. */
export function playable(row: Lesson): Lesson {
  const url = getUrl(row.video || row.url)
  return { ...row, url, poster: getPoster({ ...row, url }) }
}
