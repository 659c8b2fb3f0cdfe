/*
 * Passes calls on to a disk that `open` loads; before that, the file operations throw, while
 * `folders` and `pathOf` still answer.
 */
import type { Disk } from './disk'
import { failure } from './paths'

/** A disk whose code is loaded when it is opened. Until then, it seems to be empty. */
export function lateDisk(load: () => Promise<Disk>): Disk {
  let disk: Disk | undefined
  const opened = () => {
    if (!disk) throw failure('the files are not open yet')
    return disk
  }
  return {
    get folders() {
      return disk?.folders ?? { _doc: '', _documents: '', _downloads: '', _www: '' }
    },
    async open() {
      // The loaded disk is kept, so a later `open` doesn't load it again. If loading fails,
      // nothing is kept and the next call tries anew.
      disk ??= await load()
      await disk.open()
    },
    scan: (path) => opened().scan(path),
    read: (path) => opened().read(path),
    write: (path, data, append) => opened().write(path, data, append),
    mkdir: (path) => opened().mkdir(path),
    copy: (from, to) => opened().copy(from, to),
    move: (from, to) => opened().move(from, to),
    remove: (path) => opened().remove(path),
    url: (path) => opened().url(path),
    pathOf: (address) => disk?.pathOf(address),
  }
}
