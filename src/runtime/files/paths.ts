import { decode } from '../decode'

/** The phone's folders; "_www" holds the app's own resources and is read only. */
export const ROOTS = ['_doc', '_documents', '_downloads', '_www'] as const
export type Root = (typeof ROOTS)[number]

interface Failure {
  errMsg: string
}

export function failure(errMsg: string): Failure {
  return { errMsg }
}

/** Where the native shell serves the phone's files to the page. */
const SHELL_FILES = /^[a-z]+:\/\/localhost\/_capacitor_file_(?=\/)/i

/** Converts any error into a readable record. */
export function readable(error: unknown): Failure {
  if (typeof error === 'object' && error && 'errMsg' in error) return failure(String(error.errMsg))
  return failure(error instanceof Error ? error.message : String(error))
}

export function isRoot(path: string): path is Root {
  return (ROOTS as readonly string[]).includes(path)
}

export function rootOf(path: string): string {
  return path.split('/', 1)[0]
}

/** The folder that contains a path; '' for a root. */
export function parentOf(path: string): string {
  return path.slice(0, Math.max(path.lastIndexOf('/'), 0))
}

export function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}

export function isInside(path: string, folder: string): boolean {
  return path.startsWith(`${folder}/`)
}

export function isShellFile(address: string): boolean {
  return SHELL_FILES.test(address)
}

/** Decodes the path in a "file://" address or in one of the native shell. Other texts are returned as they are. */
export function withoutScheme(address: string): string {
  if (address.startsWith('file://')) return decode(address.slice('file://'.length))
  return isShellFile(address) ? decode(address.replace(SHELL_FILES, '').split(/[?#]/, 1)[0]) : address
}

export function fileUri(place: string): string {
  return `file://${place.split('/').map(encodeURIComponent).join('/')}`
}

/** The path of an address in the phone's file system; '' for other addresses. */
export function phonePath(address: string): string {
  const place = withoutScheme(address)
  return /^\/(storage|data|var)\//.test(place) && !place.split('/').includes('..') ? place : ''
}

const IPHONE_CONTAINER = /^(\/private)?\/var\/mobile\/Containers\/Data\/Application\/[^/]+/

/** Corrects a stored path: on iPhones, the app's folder gets a new id with each update. */
function inTodaysContainer(place: string, { _doc }: Record<Root, string>): string {
  const container = IPHONE_CONTAINER.exec(_doc)
  return container ? place.replace(IPHONE_CONTAINER, container[0]) : place
}

function toAlias(place: string, folders: Record<Root, string>): string {
  // On a phone, a root is '' until the shell has reported its path.
  const holds = (folder: string) => folder !== '' && (place === folder || isInside(place, folder))
  const root = ROOTS.find((name) => holds(folders[name]))
  return root ? root + place.slice(folders[root].length) : place
}

/** The longest part of a path quoted in an error, as a "data:" address may be megabytes long. */
const LONGEST_QUOTE = 200

/** The normal form of any path, such as "_downloads/a/b.txt". Throws if it isn't in one of the folders. */
export function resolvePath(path: string, folders: Record<Root, string>): string {
  const place = inTodaysContainer(withoutScheme(path.trim()), folders)
  const alias = toAlias(place, folders)
  const root = rootOf(alias)
  if (!isRoot(root)) throw failure(`"${path.slice(0, LONGEST_QUOTE)}" is in none of the app's folders`)
  const way: string[] = []
  for (const step of alias.split('/').slice(1)) {
    if (step === '' || step === '.') continue
    if (step !== '..') way.push(step)
    else if (!way.pop()) throw failure(`"${path}" leaves its folder`)
  }
  if (way.some((step) => step.includes('\0'))) throw failure('a name holds a zero character')
  return [root, ...way].join('/')
}

const MOST_ENCODINGS = 3

/**
 * Extracts the plain file name from a name given by another app, a download or a scanned code, so that it can't point
 * to another folder. Empty if nothing usable remains.
 */
export function plainName(name: string): string {
  let text = name
  for (let round = 0; round < MOST_ENCODINGS && text.includes('%'); round++) text = decode(text)
  const last = text.replace(/^.*[\\/]/s, '').replace(/[\x00-\x1f\x7f]/g, '')
  return /^[\s.]*$/.test(last) ? '' : last.trim()
}
