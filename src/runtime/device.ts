import { name as packageName, version as packageVersion } from '../../package.json'
import { readUserAgent, type UserAgentFacts } from './device/facts'
import { credentials } from './credentials'
import { loadPlugins, plugins } from './plugins'
import { shell } from './shell'
import { storage } from './storage'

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
  /** The number that Android gives its version; 0 elsewhere and in a browser. */
  osAndroidAPILevel: number
  appId: string
  appName: string
  /** Of the installed app; in a browser that of the pages. */
  appVersion: string
  /** Of the pages, which may be newer than the app around them. */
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

export type VibrationKind = 'light' | 'medium' | 'heavy'

export interface MotionReading {
  alpha: number
  beta: number
  gamma: number
}

const LONG_VIBRATION = 400
const DEVICE_ID_KEY = 'device-id'

const { isNative } = shell

// Modules are handed on, not plugins: a plugin answers to every name, "then" included.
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

/** Lasts as long as the app's storage. The phone's own id would need the person's consent. */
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

/** Measured once for each size of the window, since components ask for the facts while they are made. */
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

function missing(call: string): { errMsg: string } {
  return { errMsg: `${call}:fail not possible on this device` }
}

/** Turns whatever a plugin or the browser throws into the readable record. */
async function attempt<T>(call: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw { errMsg: `${call}:fail ${error instanceof Error ? error.message : String(error)}` }
  }
}

/** An iPhone knows one strength only; elsewhere a short one has a kind. */
function vibrate({
  long = false,
  kind = 'medium',
}: { long?: boolean; kind?: VibrationKind } = {}): Promise<void> {
  return attempt('vibrate', async () => {
    const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
    const styles = { light: ImpactStyle.Light, medium: ImpactStyle.Medium, heavy: ImpactStyle.Heavy }
    if (stable.osName === 'ios') return Haptics.impact({ style: ImpactStyle.Medium })
    return long ? Haptics.vibrate({ duration: LONG_VIBRATION }) : Haptics.impact({ style: styles[kind] })
  })
}

/** Pages from an address without https have no clipboard of their own; the old way still serves. */
function copyByCommand(text: string): void {
  const field = document.body.appendChild(document.createElement('textarea'))
  field.value = text
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  if (!copied) throw new Error('refused')
}

const clipboard = {
  write: (text: string): Promise<void> =>
    attempt('setClipboardData', async () => {
      if (isNative) await (await import('@capacitor/clipboard')).Clipboard.write({ string: text })
      else if (navigator.clipboard) await navigator.clipboard.writeText(text)
      else copyByCommand(text)
    }),
  read: (): Promise<string> =>
    attempt('getClipboardData', async () => {
      if (!isNative) return navigator.clipboard.readText()
      const { Clipboard } = await import('@capacitor/clipboard')
      // The shell calls an empty clipboard an error.
      return Clipboard.read().then(
        ({ value }) => value,
        () => '',
      )
    }),
}

function follow(url: string, target: string): void {
  const link = document.createElement('a')
  link.href = url
  link.target = target
  link.rel = 'noopener'
  link.click()
}

async function dial(number: string): Promise<void> {
  follow(`tel:${number.replace(/[^\d+*,;-]/g, '')}`, '')
}

/** The phone would say nothing about an app that is missing. */
async function openApp(url: string): Promise<void> {
  const outcome = await plugins.appLauncher()?.openUrl({ url })
  if (!outcome?.completed) throw missing('openUrl')
}

/** A web page opens beside the app, another app's address ("weixin://") in that app. */
async function openUrl(url: string): Promise<void> {
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(url)?.[1].toLowerCase()
  if (!scheme || ['javascript', 'data', 'vbscript', 'blob', 'file'].includes(scheme)) {
    throw { errMsg: 'openUrl:fail not an address to open' }
  }
  const isPage = scheme.startsWith('http')
  if (isNative && !isPage) return openApp(url)
  follow(url, isPage ? '_blank' : '')
}

let screenLock: WakeLockSentinel | undefined
let stopRenewing = () => {}

/** A browser releases the lock when the page is left, so it is requested again on each return. */
async function keepScreenOn(on: boolean): Promise<void> {
  if (isNative) {
    const { KeepAwake } = await import('@capacitor-community/keep-awake')
    return on ? KeepAwake.keepAwake() : KeepAwake.allowSleep()
  }
  stopRenewing()
  await screenLock?.release()
  screenLock = undefined
  if (!on) return
  if (!navigator.wakeLock) throw missing('setKeepScreenOn')
  const hold = async () => void (screenLock = await navigator.wakeLock.request('screen'))
  await attempt('setKeepScreenOn', hold)
  stopRenewing = onForeground(() => void hold().catch(() => undefined))
}

/** 'any' turns the pages with the phone again. A browser holds only an installed app or a full screen. */
function lockOrientation(way: 'portrait' | 'landscape' | 'any'): Promise<void> {
  return attempt('lockOrientation', async () => {
    if (isNative) {
      const { ScreenOrientation } = await import('@capacitor/screen-orientation')
      return way === 'any' ? ScreenOrientation.unlock() : ScreenOrientation.lock({ orientation: way })
    }
    if (way === 'any') return screen.orientation.unlock()
    const browser: { orientation: { lock?(way: string): Promise<void> } } = screen
    await browser.orientation.lock?.(way)
  })
}

/** Each reading of the tilt in degrees. Gives the function that ends the watch. */
function onMotion(fn: (reading: MotionReading) => void): () => void {
  const read = ({ alpha, beta, gamma }: DeviceOrientationEvent) =>
    fn({ alpha: alpha ?? 0, beta: beta ?? 0, gamma: gamma ?? 0 })
  addEventListener('deviceorientation', read)
  // An iPhone asks the person first; refused, no reading comes.
  const source = globalThis.DeviceOrientationEvent as { requestPermission?(): Promise<string> } | undefined
  void source?.requestPermission?.().catch(() => undefined)
  return () => removeEventListener('deviceorientation', read)
}

async function toBackground(): Promise<void> {
  if (!isNative || stable.osName !== 'android') throw missing('toBackground')
  await (await nativeApp()).App.minimizeApp()
}

async function exit(): Promise<void> {
  if (!isNative || stable.osName !== 'android') throw missing('exit')
  // Otherwise the next start might sign in with a password that was just forgotten.
  await credentials.written()
  await (await nativeApp()).App.exitApp()
}

/** Starts over at the first page. */
function restart(): void {
  history.replaceState(null, '', location.pathname + location.search)
  location.reload()
}

/** The number on the app's icon; 0 takes it away. */
function setBadge(count: number): Promise<void> {
  return attempt('setBadge', async () => {
    if (isNative) return (await import('@capawesome/capacitor-badge')).Badge.set({ count })
    if (!navigator.setAppBadge) throw new Error('not possible in this browser')
    return count ? navigator.setAppBadge(count) : navigator.clearAppBadge()
  })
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

/** The phone's own keys, by Android's numbers: 4 back, 82 menu. */
function onKey(fn: (press: { keyCode: number }) => void): void {
  addEventListener('keydown', ({ key }) => {
    if (key === 'ContextMenu') fn({ keyCode: MENU_KEY })
  })
  onBackKey(() => fn({ keyCode: BACK_KEY }))
}

/** Only a phone has one. */
function onBackKey(fn: () => void): void {
  if (isNative) void nativeApp().then(({ App }) => App.addListener('backButton', fn))
}

const onForeground = (fn: () => void) => onVisibility('visible', fn)
const onBackground = (fn: () => void) => onVisibility('hidden', fn)
const isInBackground = () => document.visibilityState === 'hidden'

export const device = {
  isNative,
  /** The shell's own facts (model, id, app version) and plugins are in place; awaited once, before the app is mounted. */
  ready: () => Promise.all([nativeFacts, loadPlugins()]).catch(() => undefined),
  facts: (): SystemFacts => ({ ...stable, ...measure() }),
  vibrate,
  clipboard,
  dial,
  openUrl,
  keepScreenOn,
  lockOrientation,
  onMotion,
  onKey,
  onBackKey,
  toBackground,
  exit,
  restart,
  setBadge,
  onForeground,
  onBackground,
  isInBackground,
}
