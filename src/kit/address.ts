import { $base } from '@/config/base'
import { getAutoUrl, isLocalPath } from '@/lib/file'
import { files } from '@/runtime/files'

/** The full address for a stored path. Paths on the service get the given host, or by default the service's own. */
export function mediaAddress(path?: string | null, domain?: string | null, cdn?: string | null): string {
  if (!path) return ''
  if (!isLocalPath(path)) return getAutoUrl(path, domain || $base.baseUrl, cdn || $base.cdns)
  // "/static/…" is one of the app's own resources, and has to work wherever the app is hosted.
  return files.localUrl(path.startsWith('/static/') ? `_www${path}` : path) || path
}
