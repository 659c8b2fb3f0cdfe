import { $base } from '@/config/base'
import { getAutoUrl, isLocalPath } from '@/lib/file'
import { files } from '@/runtime/files'

/** What a media element loads for a stored path: a server path gets the given host, else the service's. */
export function mediaAddress(path?: string | null, domain?: string | null, cdn?: string | null): string {
  if (!path) return ''
  if (!isLocalPath(path)) return getAutoUrl(path, domain || $base.baseUrl, cdn || $base.cdns)
  // "/static/…" lies among the app's own resources, wherever the app is served from.
  return files.localUrl(path.startsWith('/static/') ? `_www${path}` : path) || path
}
