import { name as packageName, version as packageVersion } from '../../package.json'
import { readUserAgent, type UserAgentFacts } from './device/facts'
import { late } from './late'
import { loadPlugins } from './plugins'
import { shell } from './shell'
import { storage } from './storage'

export type { VibrationKind } from './device/acts'

interface Insets {
  top: number
  right: number
  bottom: number
  left: number
}

export interface SystemFacts extends Omit<UserAgentFacts, 'osName' | 'deviceType'> {
  /** 'android', 'ios', 'macos', 'windows', 'linux' */
  osName: string
  platform: string
  /** 'phone', 'pad' or 'pc' */
  deviceType: string
  brand: string
  model: string
  deviceId: string
  /** Android's API level; 0 on other systems and in a browser. */
  osAndroidAPILevel: number
  appId: string
  appName: string
  /** The version of the installed app; in a browser, that of the pages. */
  appVersion: string
  /** The version of the pages, which may be newer than the app that contains them. */
  appWgtVersion: string
  screenWidth: number
  screenHeight: number
  windowWidth: number
  windowHeight: number
  statusBarHeight: number
  safeArea: Insets & { width: number; height: number }
  safeAreaInsets: Insets
  pixelRatio: number
  language: string
  ua: string
}

export interface MotionReading {
  alpha: number
  beta: number
  gamma: number
}

const DEVICE_ID_KEY = 'device-id'

const { isNative } = shell

const acts = late(() => import('./device/acts'))

// Return modules rather than plugins: a plugin answers to every name, so a promise would take it for another promise.
const nativeApp = () => import('@capacitor/app')

type StableFacts = Omit<SystemFacts, keyof ReturnType<typeof measure>>

const stable: StableFacts = readStableFacts()
const nativeFacts = isNative ? askShell() : Promise.resolve()

function readStableFacts(): StableFacts {
  const agent = readUserAgent(navigator.userAgent, navigator.maxTouchPoints)
  return {
    ...agent,
    platform: agent.osName,
    brand: agent.deviceBrand,
    model: agent.deviceModel,
    deviceId: ownId(),
    osAndroidAPILevel: 0,
    appId: packageName,
    appName: import.meta.env.VITE_SOFTNAME || 'Torvane',
    appVersion: packageVersion,
    appWgtVersion: packageVersion,
    ua: navigator.userAgent,
  }
}

/** An id for this device, kept in the app's storage. Reading the phone's own id would need the user's consent. */
function ownId(): string {
  const known = storage.getText(DEVICE_ID_KEY)
  if (known) return known
  const id = Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('')
  storage.setText(DEVICE_ID_KEY, id)
  return id
}

async function askShell(): Promise<void> {
  const [{ Device }, { App }] = await Promise.all([import('@capacitor/device'), nativeApp()])
  const [info, app] = await Promise.all([Device.getInfo(), App.getInfo()])
  Object.assign(stable, {
    osVersion: info.osVersion,
    osAndroidAPILevel: info.androidSDKVersion ?? 0,
    deviceBrand: info.manufacturer.toLowerCase(),
    brand: info.manufacturer.toLowerCase(),
    deviceModel: info.model,
    model: info.model,
    appId: app.id,
    appName: app.name,
    appVersion: app.version,
  })
}

let insets: { size: string; value: Insets } | undefined

/** The safe areas, measured once per window size, as every new component may ask for them. */
function safeInsets(): Insets {
  const size = `${innerWidth}x${innerHeight}`
  if (insets?.size === size) return insets.value
  const probe = document.body.appendChild(document.createElement('div'))
  const sides = ['top', 'right', 'bottom', 'left'] as const
  probe.style.cssText = `position:fixed;visibility:hidden;${sides
    .map((side) => `padding-${side}:env(safe-area-inset-${side},0px)`)
    .join(';')}`
  const style = getComputedStyle(probe)
  const [top, right, bottom, left] = sides.map(
    (side) => parseFloat(style.getPropertyValue(`padding-${side}`)) || 0,
  )
  probe.remove()
  insets = { size, value: { top, right, bottom, left } }
  return insets.value
}

function measure() {
  const { top, right, bottom, left } = safeInsets()
  return {
    screenWidth: screen.width,
    screenHeight: screen.height,
    windowWidth: innerWidth,
    windowHeight: innerHeight,
    statusBarHeight: top,
    safeArea: {
      top,
      left,
      right: innerWidth - right,
      bottom: innerHeight - bottom,
      width: innerWidth - left - right,
      height: innerHeight - top - bottom,
    },
    safeAreaInsets: { top, right, bottom, left },
    pixelRatio: devicePixelRatio,
    language: navigator.language,
  }
}

/** Reports every reading of the device's tilt, in degrees. Returns the function that stops it. */
function onMotion(fn: (reading: MotionReading) => void): () => void {
  const read = ({ alpha, beta, gamma }: DeviceOrientationEvent) =>
    fn({ alpha: alpha ?? 0, beta: beta ?? 0, gamma: gamma ?? 0 })
  addEventListener('deviceorientation', read)
  // iPhones ask the user first. If they refuse, there are no readings.
  const source = globalThis.DeviceOrientationEvent as { requestPermission?(): Promise<string> } | undefined
  void source?.requestPermission?.().catch(() => undefined)
  return () => removeEventListener('deviceorientation', read)
}

/** Restarts the app at its first page. */
function restart(): void {
  history.replaceState(null, '', location.pathname + location.search)
  location.reload()
}

function onVisibility(state: DocumentVisibilityState, fn: () => void): () => void {
  const check = () => {
    if (document.visibilityState === state) fn()
  }
  document.addEventListener('visibilitychange', check)
  return () => document.removeEventListener('visibilitychange', check)
}

const BACK_KEY = 4
const MENU_KEY = 82

/** Reports the phone's keys by Android's key codes: 4 for back, 82 for menu. */
function onKey(fn: (press: { keyCode: number }) => void): void {
  addEventListener('keydown', ({ key }) => {
    if (key === 'ContextMenu') fn({ keyCode: MENU_KEY })
  })
  onBackKey(() => fn({ keyCode: BACK_KEY }))
}

/** Reports the back key, which only Android phones have. */
function onBackKey(fn: () => void): void {
  if (isNative) void nativeApp().then(({ App }) => App.addListener('backButton', fn))
}

const onForeground = (fn: () => void) => onVisibility('visible', fn)
const onBackground = (fn: () => void) => onVisibility('hidden', fn)
const isInBackground = () => document.visibilityState === 'hidden'

export const device = {
  isNative,
  /**
   * Resolves once the native shell's facts (model, id, version) and plugins are loaded. Awaited before the app is
   * mounted.
   */
  ready: () => Promise.all([nativeFacts, loadPlugins()]).catch(() => undefined),
  facts: (): SystemFacts => ({ ...stable, ...measure() }),
  vibrate: acts.vibrate,
  clipboard: { write: acts.writeClipboard, read: acts.readClipboard },
  dial: acts.dial,
  openUrl: acts.openUrl,
  keepScreenOn: acts.keepScreenOn,
  lockOrientation: acts.lockOrientation,
  onMotion,
  onKey,
  onBackKey,
  toBackground: acts.toBackground,
  exit: acts.exit,
  restart,
  setBadge: acts.setBadge,
  onForeground,
  onBackground,
  isInBackground,
}
