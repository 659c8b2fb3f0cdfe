import { files } from './files'
import { fileUri, nameOf, plainName, withoutScheme } from './files/paths'
import { shell } from './shell'

interface Incoming {
  fileName?: string
  filePath?: string
  /** What came is a text or a link to another app's content, and no file. */
  isLink?: boolean
}

const KEPT = '_doc/shared'

let latest: Promise<Incoming> | undefined
let listening: Promise<unknown> | undefined

/** The shell's copy lies outside the app's folders, where no page can show or upload it. */
async function keep(url: string): Promise<Incoming> {
  // On iOS /var and /private/var are one folder.
  const place = withoutScheme(url).replace(/^\/private(?=\/var\/)/, '')
  const fileName = plainName(nameOf(place))
  if (!fileName) return {}
  const { path } = await files.copy(place, `${KEPT}/${fileName}`)
  const { Filesystem } = await import('@capacitor/filesystem')
  await Filesystem.deleteFile({ path: fileUri(place) }).catch(() => undefined)
  return { fileName, filePath: files.absolute(path) }
}

async function listen(): Promise<void> {
  const { App } = await import('@capacitor/app')
  // An edition's own address ("dorrimel://") only brings the app to the front.
  await App.addListener('appUrlOpen', ({ url }) => {
    if (url.startsWith('file://')) latest = keep(url).catch(() => ({}))
    else if (url.startsWith('content://')) latest = Promise.resolve({ isLink: true })
  })
  // The shell answers in order, so by now it has reported the file that started the app.
  await App.getState()
}

/** Files from other apps. Both shells copy such a file and open the app with the copy's address. */
export const fileReceiver = {
  /** The last file received; each return to the app reports it again until it is cleared. */
  async pending(): Promise<Incoming> {
    if (shell.hasPlugins) await (listening ??= listen())
    return latest ?? {}
  },

  clear(): void {
    latest = undefined
  },
}
