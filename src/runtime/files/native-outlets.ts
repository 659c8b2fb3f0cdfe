import { App } from '@capacitor/app'
import { shell } from '../shell'
import type { Outlets } from './outlets'
import { fileUri } from './paths'

const VIDEO = /\.(mp4|mov|m4v|3gp|webm|mkv|avi)$/i

/** Android asks for an album by name; the app keeps one of its own. */
async function ownAlbum(): Promise<string | undefined> {
  if (shell.platform !== 'android') return undefined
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

  async share({ place }, dialogTitle) {
    const { Share } = await import('@capacitor/share')
    await Share.share({ files: [fileUri(await place())], dialogTitle })
  },

  async saveToAlbum({ name, place }) {
    const { Media } = await import('@capacitor-community/media')
    const options = { path: fileUri(await place()), albumIdentifier: await ownAlbum() }
    const kept = await (VIDEO.test(name) ? Media.saveVideo(options) : Media.savePhoto(options))
    return kept.filePath ?? ''
  },
}
