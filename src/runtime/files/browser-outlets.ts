import { unlessClosed } from '../share'
import type { Outlets } from './outlets'
import { failure } from './paths'

/** File types that may be opened in a tab. HTML and SVG aren't: their scripts would have the app's rights. */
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
/** In ms. How long a temporary address remains valid, so that a new tab has time to load it. */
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
    // If the browser blocked the new tab, as it does when the tap is too long ago, save the file instead.
    if (!type || !window.open(lend(new Blob([file], { type })))) saveAs(file, name)
  },

  async share({ name, blob }) {
    const content = await blob()
    const files = [new File([content], name, { type: content.type || SHOWN[extensionOf(name)] })]
    if (!navigator.canShare?.({ files })) throw failure('share:fail this browser shares no files')
    await unlessClosed(navigator.share({ files }))
  },

  async saveToAlbum({ name, blob }) {
    saveAs(await blob(), name)
    return ''
  },
}
