import { clock } from './clock'
import { files } from './files'
import { fileUri, nameOf, plainName, withoutScheme } from './files/paths'
import { shell } from './shell'

interface Incoming {
  fileName?: string
  filePath?: string
  /** What came is a text or a link to another app's content, and no file. */
  isLink?: boolean
}

/** Holds a folder for each file, named by the time when it came: two files of one name are two files. */
const KEPT = '_doc/shared'
/** By then it has been sent, or never will be. */
const KEPT_FOR = 30 * 24 * 3600 * 1000
/** Android is still copying a file, whose address follows. */
const COMING = 'content://coming'

let arrive: ((file: Promise<Incoming>) => void) | undefined
let latest: Promise<Incoming> | undefined
let listening: Promise<unknown> | undefined

/** The shell's copy lies outside the app's folders, where no page can show or upload it. */
async function keep(url: string): Promise<Incoming> {
  // On iOS /var and /private/var are one folder.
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
  // An edition's own address ("dorrimel://") only brings the app to the front.
  await App.addListener('appUrlOpen', ({ url }) => {
    if (url === COMING) latest = new Promise((resolve) => (arrive = resolve))
    else if (url.startsWith('file://')) take(keep(url).catch(() => ({})))
    else if (url.startsWith('content://')) take(Promise.resolve({ isLink: true }))
  })
  void removeOld().catch(() => undefined)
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
