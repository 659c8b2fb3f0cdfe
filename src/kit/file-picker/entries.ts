import { toRaw } from 'vue'
import { getFileName } from '@/lib/file'
import type { AttachItem } from '../attach/item'

export type FileState = 'waiting' | 'sending' | 'done' | 'failed'

/** Whether the upload has neither succeeded nor failed yet. */
export const isPending = ({ url, progress }: AttachItem) => !url && progress !== -1 && progress !== 100

export function stateOf({ url, msg, progress = 0 }: AttachItem): FileState {
  if (msg || progress === -1 || (progress === 100 && !url)) return 'failed'
  if (url) return 'done'
  return progress > 0 ? 'sending' : 'waiting'
}

export function nameOf({ name, url, path }: AttachItem): string {
  const [, , , fileName = ''] = getFileName(url || path) || []
  return name || fileName
}

const keys = new WeakMap<AttachItem, number>()
let lastKey = 0

/** A unique key for an entry, whose name and address may change or be the same as another's. */
export function keyOf(entry: AttachItem): number {
  const known = keys.get(toRaw(entry)) ?? ++lastKey
  keys.set(toRaw(entry), known)
  return known
}

/** The entry as it is emitted: without empty fields, with a name and, for a video, a poster. */
export function written(entry: AttachItem, domain: string | null): AttachItem {
  const [, , extension, fileName] = getFileName(entry.url) || []
  const poster = extension === 'mp4' && `${domain ?? ''}/uploads/screenshot/${fileName}-1.jpg`
  const fields = { ...entry, name: nameOf(entry), ...(poster && { poster }) }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value))
}

function isSame(one: AttachItem, other: AttachItem): boolean {
  if (one.url && other.url) return one.url === other.url
  return Boolean(one.path) && one.path === other.path
}

/**
 * Merges the bound list into the picker's own. Files that are already there keep a name that was typed and, if they
 * were uploaded here, their progress, which the page doesn't know.
 */
export function adopted(
  list: AttachItem[],
  own: AttachItem[],
  isFromHere: (entry: AttachItem) => boolean,
): AttachItem[] {
  const others = [...own]
  return list
    .filter(({ url, path }) => url || path)
    .map((item) => {
      const index = others.findIndex((entry) => isSame(entry, item))
      if (index < 0) return { ...item }
      const [entry] = others.splice(index, 1)
      const { progress, msg } = isFromHere(entry) ? entry : item
      return Object.assign(entry, item, { name: entry.name ?? item.name, progress, msg })
    })
}
