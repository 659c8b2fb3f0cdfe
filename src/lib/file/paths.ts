import { isShellFile } from '@/runtime/files'
import { split } from '../text'
import { empty, toText } from '../utils'

const PACKAGED = ['static', 'uni_modules']
const ON_THE_DEVICE =
  /^(unifile:\/\/|file:\/\/|wxfile:\/\/|_downloads\/|_documents\/|_doc\/|_www\/|blob:|data:)/
const NEAR_HOST = /^http:\/\/(localhost|127\.0\.0\.1|192\.168\.0|tmp)/
const REMOTE = /^(https?|ftp):\/\//
/** How much of a path to look at, as a "data:" address may be megabytes long. */
const BEGINNING = 300

/** Whether a path can be loaded without the service. `folders` replaces the list of the app's own folders. */
export function isLocalPath(path: unknown, folders: string | string[] = ''): boolean {
  if (typeof path !== 'string' || empty(path)) return false
  const start = path.slice(0, BEGINNING).toLowerCase()
  if (NEAR_HOST.test(start) || isShellFile(start)) return true
  if (REMOTE.test(start)) return false
  const local = empty(folders) ? PACKAGED : split(folders).map(toText)
  return local.some((folder) => start.startsWith(`/${folder.toLowerCase()}/`)) || ON_THE_DEVICE.test(start)
}

const withoutSlash = (host: string) => host.replace(/\/$/, '')
const withScheme = (address: string) =>
  address.includes('://') || address.startsWith('http') ? address : `http://${address}`

/** The address for showing a picture. Paths on the service get its host; a time stamp can be added to avoid caches. */
export function getImagepath(
  path: unknown,
  host = '',
  folders: string | string[] = '',
  nocache = false,
): string {
  if (typeof path !== 'string' || empty(path)) return ''
  if (isLocalPath(path, folders)) return path
  const address = host && path.startsWith('/') ? withoutSlash(host) + path : path
  return nocache ? `${address}${address.includes('?') ? '&' : '?'}v=${Date.now()}` : address
}

/** Finds the host for a path by a mapping such as "folder#host|folder#host|host"; '' if there is none. */
function mapped(path: string, cdn: string): string {
  const entries = cdn.split('|').map((entry) => entry.split('#'))
  const rules = entries.filter(([folder, host]) => folder && host)
  if (cdn.includes('#') && !rules.length) return ''
  const rule = rules.find(([folder]) => path.startsWith(`/${folder}/`))
  if (rule) return withoutSlash(rule[1]) + path.slice(rule[0].length + 1)
  const fallback = entries.find((entry) => entry.length === 1 && entry[0])
  return fallback ? withoutSlash(fallback[0]) + path : ''
}

/** The address from which a stored file is loaded: the service's host, or the CDN host for its folder. */
export function getAutoUrl(
  path: string,
  host: string | null = '',
  cdn: string | null = '',
  folders: string | string[] = '',
): string {
  if (empty(path) || !host || isLocalPath(path, folders)) return path
  const home = withoutSlash(withScheme(toText(host)))
  const address = getImagepath(path, home, folders)
  const rest = address.slice(home.length)
  // Check for the "/" as well: "https://school" is also the beginning of "https://school2".
  if (!cdn || !address.startsWith(home) || !rest.startsWith('/')) return address
  const place = mapped(rest, toText(cdn))
  return place ? withScheme(place) : address
}

/** A path's parts [folder, name, extension, full name]; empty without an extension, false if it isn't a path. */
export function getFileName(path: unknown): string[] | false {
  if (typeof path !== 'string' || empty(path)) return false
  const mark = path.includes('///') ? '///' : '//'
  const start = path.includes(mark) ? path.lastIndexOf(mark) + mark.length : 0
  const rest = path.slice(start)
  const cut = rest.lastIndexOf(rest.includes('\\') ? '\\' : '/')
  const last = rest.slice(cut + 1)
  const query = last.indexOf('?', 1)
  const name = query > 0 ? last.slice(0, query) : last
  const point = name.lastIndexOf('.')
  if (point < 1) return []
  return [
    path.slice(0, start) + rest.slice(0, Math.max(cut, 0)),
    name.slice(0, point),
    name.slice(point + 1),
    name,
  ]
}

const FILE = String.raw`(/\w+)+\.\w+`
const DRIVE = String.raw`[a-z]:${FILE}`
const ADDRESSES: Record<string, RegExp> = {
  // Don't put two `\w` repetitions next to each other: they would take quadratic time on long words.
  net: /^(https?:\/\/)?www(\.\w+)+(\/\w+)*\/(\w+\.\w+|\w{2,})$/i,
  rel: new RegExp(String.raw`^(_|\.|\.\.|\w+)?${FILE}$`),
  abs: new RegExp(`^(file:/${FILE}|${DRIVE})$`, 'i'),
  ftp: new RegExp(String.raw`^(ftp://)?www(\.\w+)+${FILE}$`, 'i'),
  file: new RegExp(`^file:///${DRIVE}$`, 'i'),
}

/**
 * Whether a text is an address of this kind ("net", "rel", "abs", "ftp", "file"). If `kind` is empty, returns the kind.
 */
export function isUrl(text: unknown, kind = 'net'): boolean | string {
  if (typeof text !== 'string') return false
  const address = text.replace('\\', '/')
  const fits = (ADDRESSES[toText(kind).toLowerCase()] ?? ADDRESSES.net).test(address)
  if (kind) return fits
  return fits ? 'net' : ''
}

/** Always returns ''. Some screens still call it. */
export function getPathtype(_path?: unknown): string {
  return ''
}
