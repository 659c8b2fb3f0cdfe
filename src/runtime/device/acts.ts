import { credentials } from '../credentials'
import { device } from '../device'
import { plugins } from '../plugins'

export type VibrationKind = 'light' | 'medium' | 'heavy'

const LONG_VIBRATION = 400

const { isNative } = device

const isAndroid = () => device.facts().osName === 'android'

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
export function vibrate({
  long = false,
  kind = 'medium',
}: { long?: boolean; kind?: VibrationKind } = {}): Promise<void> {
  return attempt('vibrate', async () => {
    const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
    const styles = { light: ImpactStyle.Light, medium: ImpactStyle.Medium, heavy: ImpactStyle.Heavy }
    if (device.facts().osName === 'ios') return Haptics.impact({ style: ImpactStyle.Medium })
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

export function writeClipboard(text: string): Promise<void> {
  return attempt('setClipboardData', async () => {
    if (isNative) await (await import('@capacitor/clipboard')).Clipboard.write({ string: text })
    else if (navigator.clipboard) await navigator.clipboard.writeText(text)
    else copyByCommand(text)
  })
}

export function readClipboard(): Promise<string> {
  return attempt('getClipboardData', async () => {
    if (!isNative) return navigator.clipboard.readText()
    const { Clipboard } = await import('@capacitor/clipboard')
    // The shell calls an empty clipboard an error.
    return Clipboard.read().then(
      ({ value }) => value,
      () => '',
    )
  })
}

function follow(url: string, target: string): void {
  const link = document.createElement('a')
  link.href = url
  link.target = target
  link.rel = 'noopener'
  link.click()
}

export async function dial(number: string): Promise<void> {
  follow(`tel:${number.replace(/[^\d+*,;-]/g, '')}`, '')
}

/** The phone would say nothing about an app that is missing. */
async function openApp(url: string): Promise<void> {
  const outcome = await plugins.appLauncher()?.openUrl({ url })
  if (!outcome?.completed) throw missing('openUrl')
}

/** A web page opens beside the app, another app's address ("weixin://") in that app. */
export async function openUrl(url: string): Promise<void> {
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
export async function keepScreenOn(on: boolean): Promise<void> {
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
  stopRenewing = device.onForeground(() => void hold().catch(() => undefined))
}

/** 'any' turns the pages with the phone again. A browser holds only an installed app or a full screen. */
export function lockOrientation(way: 'portrait' | 'landscape' | 'any'): Promise<void> {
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

export async function toBackground(): Promise<void> {
  if (!isNative || !isAndroid()) throw missing('toBackground')
  await (await import('@capacitor/app')).App.minimizeApp()
}

export async function exit(): Promise<void> {
  if (!isNative || !isAndroid()) throw missing('exit')
  // Otherwise the next start might sign in with a password that was just forgotten.
  await credentials.written()
  await (await import('@capacitor/app')).App.exitApp()
}

/** The number on the app's icon; 0 takes it away. */
export function setBadge(count: number): Promise<void> {
  return attempt('setBadge', async () => {
    if (isNative) return (await import('@capawesome/capacitor-badge')).Badge.set({ count })
    if (!navigator.setAppBadge) throw new Error('not possible in this browser')
    return count ? navigator.setAppBadge(count) : navigator.clearAppBadge()
  })
}
