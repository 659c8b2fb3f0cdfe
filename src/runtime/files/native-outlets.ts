import { App } from '@capacitor/app'
import { unlessClosed } from '../share'
import { shell } from '../shell'
import type { Outlets } from './outlets'
import { fileUri, withoutScheme } from './paths'

const VIDEO = /\.(mp4|mov|m4v|3gp|webm|mkv|avi)$/i

/**
 * The app's album on Android, where the plugin needs its folder. An album made by the plugin would be deleted with the
 * app.
 */
async function ownAlbum(): Promise<string | undefined> {
  if (shell.platform !== 'android') return undefined
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  const { name } = await App.getInfo()
  const album = { directory: Directory.ExternalStorage, path: `Pictures/${name}` }
  // This fails if the folder exists. If it can't be created, saving will report it.
  await Filesystem.mkdir({ ...album, recursive: true }).catch(() => undefined)
  return withoutScheme((await Filesystem.getUri(album)).uri)
}

export const nativeOutlets: Outlets = {
  async open({ place }) {
    const { FileViewer } = await import('@capacitor/file-viewer')
    const path = await place()
    // On iPhones the plugin expects an address. On Android it expects a plain path, but decodes it.
    const address = shell.platform === 'ios' ? fileUri(path) : path.replace(/[%+]/g, encodeURIComponent)
    await FileViewer.openDocumentFromLocalPath({ path: address })
  },

  async share({ place }, dialogTitle) {
    const { Share } = await import('@capacitor/share')
    await unlessClosed(Share.share({ files: [fileUri(await place())], dialogTitle }))
  },

  async saveToAlbum({ name, place }) {
    const { Media } = await import('@capacitor-community/media')
    const options = { path: fileUri(await place()), albumIdentifier: await ownAlbum() }
    const kept = await (VIDEO.test(name) ? Media.saveVideo(options) : Media.savePhoto(options))
    return kept.filePath ?? ''
  },
}
