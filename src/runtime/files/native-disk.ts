/*
 * Implements a disk on Capacitor's filesystem plugin, with three writable roots whose locations
 * depend on the platform. `open` has to run first: it fills `places`, which address the plugin's
 * calls, and `folders`, which turn paths into absolute ones. Reading fetches the file from the
 * shell's address instead of asking the plugin. Whole writes and copies go to a temporary name
 * that is then renamed to the target, and a scan deletes such files left behind by an
 * interruption.
 */
import { App } from '@capacitor/app'
import { Directory, Filesystem, type FileInfo } from '@capacitor/filesystem'
import { shell } from '../shell'
import { toBase64 } from './base64'
import type { Disk, Entries, Entry } from './disk'
import { fileUri, isShellFile, nameOf, parentOf, resolvePath, rootOf, type Root } from './paths'
import { readPhoneFile } from './phone-file'

interface Place {
  directory: Directory
  path: string
}

type WritableRoot = Exclude<Root, '_www'>

/** Where the roots are on each platform. They neither contain each other nor the files of other apps. */
function placesFor(platform: string, appId: string): Record<WritableRoot, Place> {
  if (platform === 'ios') {
    return {
      _doc: { directory: Directory.Library, path: 'doc' },
      _documents: { directory: Directory.Documents, path: 'documents' },
      _downloads: { directory: Directory.Documents, path: 'downloads' },
    }
  }
  // The app's id separates its files from those of others in shared storage: with the id
  // `app.school`, `_downloads/a.txt` becomes `Download/app.school/a.txt`.
  return {
    _doc: { directory: Directory.Data, path: 'doc' },
    _documents: { directory: Directory.Documents, path: appId },
    _downloads: { directory: Directory.ExternalStorage, path: `Download/${appId}` },
  }
}

/** In bytes. Files are passed to the native side as text, so long ones are split. */
const SLICE = 1024 * 1024
/** Prefix for files that are still being written. */
const UNFINISHED = '.unfinished-'

function entryOf(info: FileInfo): Entry {
  const folder = info.type === 'directory'
  return { folder, size: folder ? 0 : info.size, time: info.mtime }
}

/** Files of the native shell, in the phone's own folders. */
export function nativeDisk(app: Pick<typeof App, 'getInfo'> = App): Disk {
  // The returned disk exposes this very object, so `open` must fill it in place rather than
  // replace it.
  const folders: Record<Root, string> = { _doc: '', _documents: '', _downloads: '', _www: '/data/www' }
  let places: Record<string, Place> = {}

  /**
   * How the plugin refers to a path. A file shared by another app may be outside the app's folders and needs its full
   * address.
   */
  function place(path: string): { path: string; directory?: Directory } {
    const base = places[rootOf(path)]
    if (!base) return { path: fileUri(path) }
    return { directory: base.directory, path: base.path + path.slice(rootOf(path).length) }
  }

  const absolute = (path: string) => folders[rootOf(path) as Root] + path.slice(rootOf(path).length)

  async function mayLook(root: string): Promise<boolean> {
    if (root === '_doc') return true
    // Reading the folder without the permission would make the phone ask for it.
    return (await Filesystem.checkPermissions()).publicStorage === 'granted'
  }

  async function walk(folder: string, entries: Entries): Promise<void> {
    const { files } = await Filesystem.readdir(place(folder))
    for (const info of files) {
      const path = `${folder}/${info.name}`
      // Left over from a write that was cut short. As a scan can't tell it from a write in
      // progress, the two must not overlap in a folder.
      if (info.name.startsWith(UNFINISHED)) {
        await remove(path, info.type === 'directory')
        continue
      }
      // Set before descending, so a folder comes before its contents in the map.
      entries.set(path, entryOf(info))
      if (info.type === 'directory') await walk(path, entries)
    }
  }

  async function remove(path: string, folder: boolean): Promise<void> {
    if (folder) await Filesystem.rmdir({ ...place(path), recursive: true })
    else await Filesystem.deleteFile(place(path))
  }

  async function kind(path: string): Promise<FileInfo['type'] | undefined> {
    // Any failure of `stat` counts as "nothing there", not just a missing file.
    return Filesystem.stat(place(path)).then(
      (info) => info.type,
      () => undefined,
    )
  }

  async function mkdir(path: string): Promise<void> {
    // The plugin's `mkdir` fails if the folder exists, hence the check.
    if (!(await kind(path))) await Filesystem.mkdir({ ...place(path), recursive: true })
  }

  async function rename(from: string, to: string): Promise<void> {
    await mkdir(parentOf(to))
    // Whatever has the target's name is removed first, so a folder is replaced as a whole and not
    // merged.
    const old = await kind(to)
    if (old) await remove(to, old === 'directory')
    const { directory, path } = place(to)
    const source = place(from)
    await Filesystem.rename({
      from: source.path,
      directory: source.directory,
      to: path,
      toDirectory: directory,
    })
  }

  /** Writes to a temporary name first, so that a failure half-way leaves the old file intact. */
  async function replace(target: string, make: (unfinished: string) => Promise<void>): Promise<void> {
    // For `_doc/a.txt` this is `_doc/.unfinished-a.txt`. Being in the same folder, it needs only a
    // new name at the end, and the prefix lets `walk` recognise it.
    const unfinished = `${parentOf(target)}/${UNFINISHED}${nameOf(target)}`
    await mkdir(parentOf(target))
    try {
      await make(unfinished)
      await rename(unfinished, target)
    } catch (error) {
      const left = await kind(unfinished)
      // A failure to clean up is swallowed so that the caller gets the original error.
      if (left) await remove(unfinished, left === 'directory').catch(() => undefined)
      throw error
    }
  }

  async function append(path: string, data: Blob): Promise<void> {
    // Slices are awaited one by one, since each must land behind the previous one. 2.5 MiB take
    // three calls; empty data takes none.
    for (let start = 0; start < data.size; start += SLICE) {
      await Filesystem.appendFile({ ...place(path), data: await toBase64(data.slice(start, start + SLICE)) })
    }
  }

  return {
    folders,

    async open() {
      places = placesFor(shell.platform, (await app.getInfo()).id)
      for (const root of ['_doc', '_documents', '_downloads'] as const) {
        const { uri } = await Filesystem.getUri(places[root])
        folders[root] = decodeURIComponent(uri.replace('file://', '')).replace(/\/$/, '')
      }
    },

    async scan(path) {
      // `undefined` means that looking isn't permitted, while an empty map means that nothing is
      // there.
      if (!(await mayLook(rootOf(path)))) return undefined
      const entries: Entries = new Map()
      const info = await Filesystem.stat(place(path)).catch(() => undefined)
      if (!info) return entries
      entries.set(path, entryOf(info))
      if (info.type === 'directory') await walk(path, entries)
      return entries
    },

    read: (path) => readPhoneFile(absolute(path)),

    async write(path, data, appending) {
      // Appending needs an existing file.
      if (appending && (await kind(path))) return append(path, data)
      // Also reached when appending to a missing file, which is then created.
      return replace(path, async (unfinished) => {
        // The first slice creates the file, even if the data is empty; `append` adds the rest.
        const first = await toBase64(data.slice(0, SLICE))
        await Filesystem.writeFile({ ...place(unfinished), data: first })
        await append(unfinished, data.slice(SLICE))
      })
    },

    mkdir,

    copy: (from, to) =>
      replace(to, async (unfinished) => {
        const source = place(from)
        const target = place(unfinished)
        await Filesystem.copy({
          from: source.path,
          directory: source.directory,
          to: target.path,
          toDirectory: target.directory,
        })
      }),

    move: rename,

    async remove(path) {
      // A missing path counts as a file here, so the outcome is that of the plugin's `deleteFile`.
      await remove(path, (await kind(path)) === 'directory')
    },

    url: (path) => shell.fileUrl(fileUri(absolute(path))),

    // A shell address outside the folders makes `resolvePath` throw; other kinds of address give
    // `undefined`.
    pathOf: (address) => (isShellFile(address) ? resolvePath(address, folders) : undefined),
  }
}
