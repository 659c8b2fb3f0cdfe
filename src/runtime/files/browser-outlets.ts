import type { Outlets } from './outlets'
import { failure } from './paths'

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
