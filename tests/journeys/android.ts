import type { Phone } from './phone.ts'
import { becomeShell, bringPlugin } from './plugin.ts'

const PACKAGE = 'cn.vellmortech.school'
const SHARED = '/storage/emulated/0'
const FOLDERS = {
  DATA: `/data/user/0/${PACKAGE}/files`,
  CACHE: `/data/user/0/${PACKAGE}/cache`,
  DOCUMENTS: `${SHARED}/Documents`,
  EXTERNAL_STORAGE: SHARED,
}
/** The folder in which the media plugin creates albums. Android deletes it together with the app. */
const ALBUMS = `${SHARED}/Android/media/${PACKAGE}`
const FINE = ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION']
const COARSE = ['ACCESS_COARSE_LOCATION']
const NOTICES = ['POST_NOTIFICATIONS']

type PermissionState = 'granted' | 'prompt' | 'prompt-with-rationale' | 'denied'

interface Place {
  path: string
  directory?: keyof typeof FOLDERS
}

interface Transfer {
  from: string
  directory?: Place['directory']
  to: string
  toDirectory?: Place['directory']
}

interface Medium {
  path: string
  albumIdentifier?: string
}

const placeOf = ({ path, directory }: Place) =>
  directory ? `${FOLDERS[directory]}/${path}` : decodeURIComponent(new URL(path).pathname)
const uriOf = (path: string) => ({ uri: `file://${encodeURI(path)}` })
const parentOf = (path: string) => path.slice(0, path.lastIndexOf('/'))
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

function refuse(message: string, code: string): never {
  throw { message, code }
}

/** A simulated Android phone. Its plugins answer as the real ones do. */
export class Android {
  /** The state of each permission. One that is missing here has never been asked for. */
  readonly permissions: Record<string, PermissionState> = { POST_NOTIFICATIONS: 'granted' }
  /** The permissions for which the system has shown its question. */
  readonly asked: string[] = []
  /** The permissions that the person refuses each time. */
  readonly refused = new Set<string>()
  /** Files by path; folders have the value `null`. */
  readonly disk = new Map<string, Buffer | null>()
  /** Whether the app has read the phone's id, for which it needs the person's consent. */
  hasToldId = false
  /** What the app has opened outside itself: addresses, and names of settings pages. */
  readonly opened: string[] = []
  /** The URL schemes of apps that aren't installed. */
  readonly missing = new Set<string>()
  /** The position that the plugin returns, or its error code. */
  position: { latitude: number; longitude: number; accuracy: number } | string = 'OS-PLUG-GLOC-0002'

  constructor(
    /** The API level: 29 is Android 10, 34 is Android 14. */
    private readonly level: number,
  ) {
    for (const folder of [`${SHARED}/Pictures`, ALBUMS, ...Object.values(FOLDERS)]) this.makeFolder(folder)
  }

  /** The files that are left after the app has been uninstalled. */
  afterUninstall(): string[] {
    const own = new RegExp(`/(data/user/0|Android/media)/${PACKAGE}`)
    return [...this.disk.keys()].filter((path) => !own.test(path))
  }

  private stateOf(names: string[]): PermissionState {
    const states = names.map((name) => this.permissions[name] ?? 'prompt')
    return states.find((state) => state !== 'granted') ?? 'granted'
  }

  /** Asks for permissions. After the second refusal, Android no longer shows the question. */
  private ask(names: string[]): PermissionState {
    for (const name of names) {
      const before = this.stateOf([name])
      if (before === 'granted' || before === 'denied') continue
      this.asked.push(name)
      const refusal = before === 'prompt' ? 'prompt-with-rationale' : 'denied'
      this.permissions[name] = this.refused.has(name) ? refusal : 'granted'
    }
    return this.stateOf(names)
  }

  /** The permissions for shared folders, which only exist up to Android 10. */
  private get storage(): string[] {
    return this.level < 30 ? ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'] : []
  }

  private allowed(place: Place): string {
    const path = placeOf(place)
    if (path.startsWith(SHARED) && this.ask(this.storage) !== 'granted')
      refuse('Unable to do file operation, user denied permission request.', 'OS-PLUG-FILE-0007')
    return path
  }

  private existing(place: Place): string {
    const path = this.allowed(place)
    return this.disk.has(path) ? path : refuse(`'${path}' does not exist.`, 'OS-PLUG-FILE-0008')
  }

  private makeFolder(folder: string) {
    for (let path = folder; path; path = parentOf(path)) this.disk.set(path, null)
  }

  private below(folder: string): string[] {
    return [...this.disk.keys()].filter((path) => path.startsWith(`${folder}/`))
  }

  private stat(path: string) {
    const content = this.disk.get(path)
    return { name: nameOf(path), type: content ? 'file' : 'directory', size: content?.length ?? 0, mtime: 1 }
  }

  private write(place: Place, content: Buffer) {
    const path = this.allowed(place)
    if (this.disk.get(parentOf(path)) !== null) refuse('Missing parent directory', 'OS-PLUG-FILE-0011')
    this.disk.set(path, content)
    return uriOf(path)
  }

  private copy({ from, directory, to, toDirectory }: Transfer) {
    const content = this.disk.get(this.existing({ path: from, directory })) ?? Buffer.alloc(0)
    return this.write({ path: to, directory: toDirectory ?? directory }, content)
  }

  private saveMedium = ({ path, albumIdentifier: album = '' }: Medium) => {
    if (this.disk.get(album) !== null) refuse('Album identifier does not exist', 'argumentError')
    const source = placeOf({ path })
    const content = this.disk.get(source) ?? refuse(`Source file not found: ${source}`, 'argumentError')
    const filePath = `${album}/IMG_${this.disk.size}${source.slice(source.lastIndexOf('.'))}`
    this.disk.set(filePath, content)
    return { filePath }
  }

  private locationStates() {
    return { location: this.stateOf(FINE), coarseLocation: this.stateOf(COARSE) }
  }

  /** Before Android 12, people couldn't choose to share only an approximate position. */
  private locate = ({ enableHighAccuracy = false }) => {
    this.ask(enableHighAccuracy || this.level < 31 ? FINE : COARSE)
    if (this.stateOf(COARSE) !== 'granted') refuse('Location permission was denied.', 'OS-PLUG-GLOC-0003')
    if (typeof this.position === 'string') refuse('No position', this.position)
    return { timestamp: 1, coords: { ...this.position, altitude: null } }
  }

  readonly plugins: Record<string, Parameters<typeof bringPlugin>[2]> = {
    App: {
      getInfo: () => ({ id: PACKAGE, name: 'Torvane', version: '2.3.5', build: '20305' }),
      getState: () => ({ isActive: true }),
    },
    AppLauncher: {
      canOpenUrl: ({ url }: { url: string }) => ({ value: !this.missing.has(url.split(':')[0]) }),
      openUrl: ({ url }: { url: string }) => {
        const completed = !this.missing.has(url.split(':')[0])
        if (completed) this.opened.push(url)
        return { completed }
      },
    },
    Badge: { set: () => undefined },
    BluetoothLe: { checkPermissions: () => ({ BLUETOOTH_CONNECT: 'prompt', BLUETOOTH_SCAN: 'prompt' }) },
    Device: {
      getInfo: () => ({ osVersion: '', androidSDKVersion: this.level, manufacturer: 'HUAWEI', model: 'P60' }),
      getId: () => {
        this.hasToldId = true
        return { identifier: 'd3a1c0ffee15900d' }
      },
    },
    Filesystem: {
      checkPermissions: () => ({ publicStorage: this.stateOf(this.storage) }),
      requestPermissions: () => ({ publicStorage: this.ask(this.storage) }),
      getUri: (place: Place) => uriOf(placeOf(place)),
      stat: (place: Place) => this.stat(this.existing(place)),
      readdir: (place: Place) => {
        const folder = this.existing(place)
        const entries = this.below(folder).filter((path) => parentOf(path) === folder)
        return { files: entries.map((path) => this.stat(path)) }
      },
      mkdir: (place: Place) => {
        const folder = this.allowed(place)
        if (this.disk.has(folder)) refuse(`'${folder}' already exists`, 'OS-PLUG-FILE-0010')
        this.makeFolder(folder)
      },
      writeFile: (file: Place & { data: string }) => this.write(file, Buffer.from(file.data, 'base64')),
      appendFile: (file: Place & { data: string }) => {
        const before = this.disk.get(placeOf(file)) ?? Buffer.alloc(0)
        this.write(file, Buffer.concat([before, Buffer.from(file.data, 'base64')]))
      },
      deleteFile: (place: Place) => void this.disk.delete(this.existing(place)),
      rmdir: (place: Place) => {
        const folder = this.existing(place)
        for (const path of [folder, ...this.below(folder)]) this.disk.delete(path)
      },
      copy: (places: Transfer) => this.copy(places),
      rename: (places: Transfer) => {
        this.copy(places)
        this.disk.delete(placeOf({ path: places.from, directory: places.directory }))
      },
    },
    Geolocation: {
      checkPermissions: () => this.locationStates(),
      requestPermissions: () => {
        this.ask(FINE)
        return this.locationStates()
      },
      getCurrentPosition: this.locate,
    },
    LocalNotifications: {
      createChannel: () => undefined,
      checkPermissions: () => ({ display: this.stateOf(NOTICES) }),
      requestPermissions: () => ({ display: this.ask(NOTICES) }),
    },
    Media: {
      getAlbums: () => ({
        albums: this.below(ALBUMS).map((path) => ({ name: nameOf(path), identifier: path })),
      }),
      createAlbum: ({ name }: { name: string }) => this.makeFolder(`${ALBUMS}/${name}`),
      savePhoto: this.saveMedium,
      saveVideo: this.saveMedium,
    },
    NativeSettings: {
      open: ({ optionAndroid }: { optionAndroid: string }) => {
        this.opened.push(optionAndroid)
        return { status: true }
      },
    },
    ScreenOrientation: { lock: () => undefined, unlock: () => undefined },
    SplashScreen: { hide: () => undefined },
  }
}

const SHELL_FILES = 'https://localhost/_capacitor_file_'

/** Runs the app as in its native shell on an Android phone, with the terms accepted. Call it before the app opens. */
export async function bringAndroid(phone: Phone, { level = 34, consent = true } = {}): Promise<Android> {
  const android = new Android(level)
  await becomeShell(phone, 'android')
  if (consent)
    await phone.page.addInitScript(() => {
      if (location.protocol !== 'about:') localStorage.setItem('privacy-consent', 'true')
    })
  for (const [name, methods] of Object.entries(android.plugins)) await bringPlugin(phone, name, methods)
  await phone.page.addInitScript((address) => {
    const convertFileSrc = (uri: string) => uri.replace('file://', address)
    Object.assign(Reflect.get(window, 'Capacitor'), { convertFileSrc })
  }, SHELL_FILES)
  await phone.page.route(`${SHELL_FILES}/**`, async (route) => {
    const body = android.disk.get(decodeURIComponent(route.request().url().slice(SHELL_FILES.length)))
    const headers = { 'Access-Control-Allow-Origin': '*' }
    await route.fulfill({ status: body ? 200 : 404, body: body ?? '', headers })
  })
  return android
}
