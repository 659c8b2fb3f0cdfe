import { App } from '@capacitor/app'
import { Capacitor } from '@capacitor/core'
import { failure, fileUri } from './paths'

/** A file on its way out of the app. */
export interface Parcel {
  name: string
  blob(): Promise<Blob>
  /** The absolute path of a real file; made first when there is none yet. */
  place(): Promise<string>
}

/** How the system shows, passes on and keeps a file. Each rejects when it can't. */
export interface Outlets {
  open(parcel: Parcel): Promise<void>
  share(parcel: Parcel): Promise<void>
  /** Gives the picture's place in the album, where the system tells it. */
  saveToAlbum(parcel: Parcel): Promise<string>
}

/** What a browser shows by itself. A page or a drawing could run a script in the app's name: those are saved. */
const SHOWN: Record<string, string> = {
  pdf: 'application/pdf',
  txt: 'text/plain;charset=utf-8',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
}
/** A tab that was just opened still has to read the address. */
const ADDRESS_LIFE = 60000

function extensionOf(name: string): string {
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase()
}

function lend(blob: Blob): string {
  const url = URL.createObjectURL(blob)
  setTimeout(() => URL.revokeObjectURL(url), ADDRESS_LIFE)
  return url
}

function saveAs(blob: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = lend(blob)
  link.download = name
  link.click()
}

export const browserOutlets: Outlets = {
  async open({ name, blob }) {
    const file = await blob()
    const type = SHOWN[extensionOf(name)]
    // A blocked pop-up (the download took long) leaves the other way to hand the file over.
    if (!type || !window.open(lend(new Blob([file], { type })))) saveAs(file, name)
  },

  async share({ name, blob }) {
    const content = await blob()
    const files = [new File([content], name, { type: content.type || SHOWN[extensionOf(name)] })]
    if (!navigator.canShare?.({ files })) throw failure('share:fail this browser shares no files')
    await navigator.share({ files })
  },

  async saveToAlbum({ name, blob }) {
    saveAs(await blob(), name)
    return ''
  },
}

const VIDEO = /\.(mp4|mov|m4v|3gp|webm|mkv|avi)$/i

/** Android asks for an album by name; the app keeps one of its own. */
async function ownAlbum(): Promise<string | undefined> {
  if (Capacitor.getPlatform() !== 'android') return undefined
  const { Media } = await import('@capacitor-community/media')
  const { name } = await App.getInfo()
  const find = async () => (await Media.getAlbums()).albums.find((album) => album.name === name)?.identifier
  const known = await find()
  if (known) return known
  await Media.createAlbum({ name })
  return find()
}

export const nativeOutlets: Outlets = {
  async open({ place }) {
    const { FileViewer } = await import('@capacitor/file-viewer')
    await FileViewer.openDocumentFromLocalPath({ path: await place() })
  },

  async share({ place }) {
    const { Share } = await import('@capacitor/share')
    await Share.share({ files: [fileUri(await place())] })
  },

  async saveToAlbum({ name, place }) {
    const { Media } = await import('@capacitor-community/media')
    const options = { path: fileUri(await place()), albumIdentifier: await ownAlbum() }
    const kept = await (VIDEO.test(name) ? Media.saveVideo(options) : Media.savePhoto(options))
    return kept.filePath ?? ''
  },
}
