import { assetUrl } from '../assets'
import { addressOf, blobBehind, release } from './addresses'
import { Catalogue, type FileEntry } from './catalogue'
import type { Algorithm } from './digest'
import type { Disk } from './disk'
import type { Outlets, Parcel } from './outlets'
import { failure, isInside, nameOf, phonePath, plainName, readable, rootOf, type Root } from './paths'
import { readPhoneFile } from './phone-file'

const FETCH_TIMEOUT = 60000
/** Where temporary copies go, for other apps that need a real file. */
const PASSING = '_doc/apptemp'

async function load(address: string): Promise<Blob> {
  const known = blobBehind(address)
  if (known) return known
  const place = phonePath(address)
  if (place) return readPhoneFile(place)
  const reply = await fetch(assetUrl(address), { signal: AbortSignal.timeout(FETCH_TIMEOUT) })
  if (!reply.ok) throw failure(`read:fail status ${reply.status}`)
  return reply.blob()
}

/** The address of one of the app's own resources. They can't be listed, so it isn't checked whether it exists. */
function packagedUrl(path: string): string {
  return new URL(path.slice('_www/'.length), document.baseURI).href
}

function parcelName(address: string, fileType: string): string {
  const drawn = /^data:\w+\/(\w+)/.exec(address)
  const name = drawn ? `file.${drawn[1]}` : plainName(nameOf(address.split('?', 1)[0])) || 'file'
  return fileType && !name.includes('.') ? `${name}.${fileType}` : name
}

export class Files {
  private readonly catalogue: Catalogue
  private opened?: Promise<void>

  constructor(
    private readonly disk: Disk,
    private readonly outlets: Outlets,
  ) {
    this.catalogue = new Catalogue(disk)
  }

  /** Loads the index of files. Called at launch, and by everything that needs it earlier. */
  ready(): Promise<void> {
    return (this.opened ??= this.start())
  }

  private async start(): Promise<void> {
    try {
      await this.catalogue.open()
    } catch (error) {
      this.opened = undefined
      throw readable(error)
    }
    // Another window or the system's file manager may have changed files while the app was in the background.
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') void this.catalogue.refresh().catch(() => undefined)
    })
  }

  /** The normal form of any path. Throws if it is outside the app's folders. */
  resolve(path: string): string {
    return this.catalogue.resolve(path)
  }

  /** The absolute path in the phone's file system. */
  absolute(path: string): string {
    const place = this.resolve(path)
    const root = rootOf(place)
    return this.disk.folders[root as Root] + place.slice(root.length)
  }

  exists(path: string): boolean {
    return this.stat(path) !== undefined
  }

  stat(path: string): FileEntry | undefined {
    const place = this.catalogue.own(path)
    return place === undefined ? undefined : this.catalogue.entry(place)
  }

  /** The files and folders directly in a folder, sorted by name. */
  list(folder: string): FileEntry[] {
    const place = this.catalogue.own(folder)
    return place === undefined ? [] : this.catalogue.children(place)
  }

  async read(path: string): Promise<Blob> {
    await this.ready()
    const source = this.resolve(path)
    try {
      if (rootOf(source) === '_www') return await load(packagedUrl(source))
      if (this.catalogue.mustExist(source).folder) throw failure(`"${source}" is a folder`)
      return await this.disk.read(source)
    } catch (error) {
      throw readable(error)
    }
  }

  async readText(path: string): Promise<string> {
    return (await this.read(path)).text()
  }

  async write(path: string, data: Blob | string, options: { append?: boolean } = {}): Promise<FileEntry> {
    await this.ready()
    const target = this.resolve(path)
    const blob = typeof data === 'string' ? new Blob([data], { type: 'text/plain' }) : data
    const check = () => {
      this.catalogue.mustBeWritable(target)
      if (this.catalogue.entry(target)?.folder) throw failure(`"${target}" is a folder`)
    }
    await this.catalogue.change([target], check, () => this.disk.write(target, blob, options.append ?? false))
    return this.catalogue.mustExist(target)
  }

  async mkdir(path: string): Promise<FileEntry> {
    await this.ready()
    const target = this.resolve(path)
    if (this.catalogue.entry(target)?.folder) return this.catalogue.mustExist(target)
    const check = () => {
      this.catalogue.mustBeWritable(target)
      if (this.catalogue.entry(target)?.folder === false) throw failure(`"${target}" is a file`)
    }
    await this.catalogue.change([target], check, () => this.disk.mkdir(target))
    return this.catalogue.mustExist(target)
  }

  /** Copies a file, replacing an existing one. Copying a file to itself changes nothing. */
  async copy(from: string, to: string): Promise<FileEntry> {
    await this.ready()
    const target = this.resolve(to)
    const source = this.catalogue.own(from)
    if (source === target) return this.catalogue.mustExist(target)
    if (source === undefined || rootOf(source) === '_www') return this.fetchInto(target, from)
    const check = () => this.mustFit(source, target)
    await this.catalogue.change([target], check, () => this.disk.copy(source, target))
    return this.catalogue.mustExist(target)
  }

  async move(from: string, to: string): Promise<FileEntry> {
    await this.ready()
    const source = this.resolve(from)
    const target = this.resolve(to)
    if (source === target) return this.catalogue.mustExist(target)
    const check = () => {
      this.mustFit(source, target)
      this.catalogue.mustBeWritable(source)
    }
    await this.catalogue.change([source, target], check, () => this.disk.move(source, target))
    return this.catalogue.mustExist(target)
  }

  /** Removes a file, or a folder with its content. The roots can't be removed. */
  async remove(path: string): Promise<void> {
    await this.ready()
    const target = this.resolve(path)
    const check = () => {
      this.catalogue.mustBeWritable(target)
      this.catalogue.mustExist(target)
    }
    await this.catalogue.change([target], check, () => this.disk.remove(target))
  }

  /** The address of a file, without waiting; '' if it doesn't exist or is a folder. */
  localUrl(path: string): string {
    const place = this.catalogue.own(path)
    if (place === undefined) return ''
    if (rootOf(place) === '_www') return packagedUrl(place)
    return this.catalogue.entry(place)?.folder === false ? this.disk.url(place) : ''
  }

  /** The address "blob:…#/name.ext" for a file that was picked or created. It stays in memory until `release`. */
  address(blob: Blob, name: string): string {
    return addressOf(blob, name)
  }

  release(address: string): void {
    release(address)
  }

  /** The content behind any address: a file, "blob:", "data:", one of the app's resources, or the web. */
  async blobOf(address: string): Promise<Blob> {
    await this.ready()
    if (this.catalogue.own(address) !== undefined) return this.read(address)
    return load(address).catch((error) => {
      throw readable(error)
    })
  }

  /** Opens a document in the app that the system has for it. */
  async open(address: string, { fileType = '' }: { fileType?: string } = {}): Promise<void> {
    await this.outlets.open(this.parcel(address, fileType)).catch((error) => {
      throw readable(error)
    })
  }

  async share(address: string, sheetTitle = ''): Promise<void> {
    await this.outlets.share(this.parcel(address), sheetTitle).catch((error) => {
      throw readable(error)
    })
  }

  /** Saves a picture to the album. Returns its path there, or '' if the system doesn't tell. */
  async saveToAlbum(address: string): Promise<string> {
    return this.outlets.saveToAlbum(this.parcel(address)).catch((error) => {
      throw readable(error)
    })
  }

  async digest(blob: Blob, algorithm: Algorithm = 'md5'): Promise<string> {
    const { digestOf } = await import('./digest')
    return digestOf(blob, algorithm)
  }

  private mustFit(from: string, to: string): void {
    this.catalogue.mustExist(from)
    this.catalogue.mustBeWritable(to)
    if (isInside(to, from)) throw failure(`"${from}" can't go into itself`)
    if (isInside(from, to)) throw failure(`"${to}" holds "${from}" and can't give way to it`)
  }

  /** Copies a file that was shared, picked or created from outside the app's folders. */
  private async fetchInto(target: string, address: string): Promise<FileEntry> {
    const place = phonePath(address)
    if (!place) return this.write(target, await this.blobOf(address))
    const check = () => this.catalogue.mustBeWritable(target)
    await this.catalogue.change([target], check, () => this.disk.copy(place, target))
    return this.catalogue.mustExist(target)
  }

  private parcel(address: string, fileType = ''): Parcel {
    const name = parcelName(address, fileType)
    return {
      name,
      blob: () => this.blobOf(address),
      place: async () => {
        await this.ready()
        const source = this.catalogue.own(address)
        if (source !== undefined && rootOf(source) !== '_www') return this.absolute(source)
        return this.absolute((await this.write(`${PASSING}/${name}`, await this.blobOf(address))).path)
      },
    }
  }
}
