import { clock } from './clock'
import { files } from './files'
import { fileUri, nameOf, plainName, withoutScheme } from './files/paths'
import { shell } from './shell'

interface Incoming {
  fileName?: string
  filePath?: string
  /** Set if a text or a link to another app's content was shared, rather than a file. */
  isLink?: boolean
}

/** Received files, each in a folder named after the time of its arrival, so that equal names don't clash. */
const KEPT = '_doc/shared'
/** In ms. Received files are deleted after 30 days: by then they were uploaded or aren't needed. */
const KEPT_FOR = 30 * 24 * 3600 * 1000
/** Announces a file that Android is still copying. Its address follows. */
const COMING = 'content://coming'

let arrive: ((file: Promise<Incoming>) => void) | undefined
let latest: Promise<Incoming> | undefined
let listening: Promise<unknown> | undefined

/** Moves a received file into the app's folders, since pages can't show or upload it from where the shell puts it. */
async function keep(url: string): Promise<Incoming> {
  // On iOS, /var and /private/var are the same folder.
  const place = withoutScheme(url).replace(/^\/private(?=\/var\/)/, '')
  const fileName = plainName(nameOf(place))
  if (!fileName) return {}
  const { path } = await files.copy(place, `${KEPT}/${clock.now()}/${fileName}`)
  const { Filesystem } = await import('@capacitor/filesystem')
  await Filesystem.deleteFile({ path: fileUri(place) }).catch(() => undefined)
  return { fileName, filePath: files.absolute(path) }
}

async function removeOld(): Promise<void> {
  await files.ready()
  const old = files.list(KEPT).filter(({ name }) => !(Number(name) > clock.now() - KEPT_FOR))
  for (const { path } of old) await files.remove(path)
}

function take(file: Promise<Incoming>): void {
  arrive?.(file)
  arrive = undefined
  latest = file
}

async function listen(): Promise<void> {
  const { App } = await import('@capacitor/app')
  // Ignore the app's own addresses, such as "dorrimel://": they only bring it to the front.
  await App.addListener('appUrlOpen', ({ url }) => {
    if (url === COMING) latest = new Promise((resolve) => (arrive = resolve))
    else if (url.startsWith('file://')) take(keep(url).catch(() => ({})))
    else if (url.startsWith('content://')) take(Promise.resolve({ isLink: true }))
  })
  void removeOld().catch(() => undefined)
  // The shell answers in order: once this returns, it has reported the file that the app was opened with.
  await App.getState()
}

/** Files shared by other apps. The shell copies each file, and opens the app with the copy's address. */
export const fileReceiver = {
  /** The last file received. It is reported at each return to the app, until it is cleared. */
  async pending(): Promise<Incoming> {
    if (shell.hasPlugins) await (listening ??= listen())
    return latest ?? {}
  },

  clear(): void {
    latest = undefined
  },
}
