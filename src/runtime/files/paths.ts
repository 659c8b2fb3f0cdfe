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

/** The readable record that every refusal carries, whatever was thrown. */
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

/** '' for a root. */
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

/** "file://" addresses and those of the native shell name a place on the phone, in encoded form. */
export function withoutScheme(address: string): string {
  if (address.startsWith('file://')) return decode(address.slice('file://'.length))
  return isShellFile(address) ? decode(address.replace(SHELL_FILES, '').split(/[?#]/, 1)[0]) : address
}

export function fileUri(place: string): string {
  return `file://${place.split('/').map(encodeURIComponent).join('/')}`
}

/** The place of an address that means the phone's own file system, wherever it lies there; else ''. */
export function phonePath(address: string): string {
  const place = withoutScheme(address)
  return /^\/(storage|data|var)\//.test(place) && !place.split('/').includes('..') ? place : ''
}

const IPHONE_CONTAINER = /^(\/private)?\/var\/mobile\/Containers\/Data\/Application\/[^/]+/

/** An iPhone gives the app's folder another id with each update, and stored paths name a former one. */
function inTodaysContainer(place: string, { _doc }: Record<Root, string>): string {
  const container = IPHONE_CONTAINER.exec(_doc)
  return container ? place.replace(IPHONE_CONTAINER, container[0]) : place
}

function toAlias(place: string, folders: Record<Root, string>): string {
  // A native root is '' until the shell has reported it.
  const holds = (folder: string) => folder !== '' && (place === folder || isInside(place, folder))
  const root = ROOTS.find((name) => holds(folders[name]))
  return root ? root + place.slice(folders[root].length) : place
}

/** A "data:" address may be megabytes long. */
const LONGEST_QUOTE = 200

/** The normal form "_downloads/a/b.txt" of a path in any form; throws when it lies in none of the folders. */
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
 * The bare file name in a name that came from outside (another app, a download, a scanned code), so that it
 * can't lead into another folder. Empty when nothing usable is left.
 */
export function plainName(name: string): string {
  let text = name
  for (let round = 0; round < MOST_ENCODINGS && text.includes('%'); round++) text = decode(text)
  const last = text.replace(/^.*[\\/]/s, '').replace(/[\x00-\x1f\x7f]/g, '')
  return /^[\s.]*$/.test(last) ? '' : last.trim()
}
