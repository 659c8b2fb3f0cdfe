import { credentials } from '../credentials'
import { device } from '../device'
import { plugins } from '../plugins'
import { askForTap } from '../tap'

export type VibrationKind = 'light' | 'medium' | 'heavy'

const LONG_VIBRATION = 400

const { isNative } = device

const isAndroid = () => device.facts().osName === 'android'

function missing(call: string): { errMsg: string } {
  return { errMsg: `${call}:fail not possible on this device` }
}

/** Converts any error of a plugin or the browser into a readable record. */
async function attempt<T>(call: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    throw { errMsg: `${call}:fail ${error instanceof Error ? error.message : String(error)}` }
  }
}

/** Vibrates. iPhones support only one strength; on other phones, a short vibration can have a type. */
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

/** Copies text without the clipboard API, which browsers only offer to pages with HTTPS. */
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
    // The plugin reports an empty clipboard as an error.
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

/**
 * Opens an address outside the app. Rejects if nothing on the phone can open it, which a link wouldn't tell. An
 * iPhone's web view also ignores links that the user hasn't just tapped.
 */
async function openOutside(url: string): Promise<void> {
  const outcome = await plugins.appLauncher()?.openUrl({ url })
  if (!outcome?.completed) throw missing('openUrl')
}

/** Opens a web page in a browser, or another app by its address, such as "weixin://". */
export async function openUrl(url: string): Promise<void> {
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(url)?.[1].toLowerCase()
  if (!scheme || ['javascript', 'data', 'vbscript', 'blob', 'file'].includes(scheme)) {
    throw { errMsg: 'openUrl:fail not an address to open' }
  }
  const isPage = scheme.startsWith('http')
  // Older iPhones reject an address with Chinese letters unless they are encoded.
  if (isNative) return openOutside(isPage ? new URL(url).href : url)
  // A link doesn't tell if the browser has blocked it.
  const isBlocked = navigator.userActivation?.isActive === false
  if (!isBlocked || (await askForTap('现在可以打开页面了', '去打开'))) follow(url, isPage ? '_blank' : '')
}

let screenLock: WakeLockSentinel | undefined
let stopRenewing = () => {}

/** Keeps the screen on. Browsers release the lock when the page is hidden, so it is requested again on each return. */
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

/** Locks the screen's orientation; 'any' unlocks it. Browsers only allow it in full screen or for installed apps. */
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
  // Wait until a deleted password is really gone, or the next start might sign in with it.
  await credentials.written()
  await (await import('@capacitor/app')).App.exitApp()
}

/** Sets the number on the app's icon; 0 removes it. */
export function setBadge(count: number): Promise<void> {
  return attempt('setBadge', async () => {
    if (isNative) return (await import('@capawesome/capacitor-badge')).Badge.set({ count })
    if (!navigator.setAppBadge) throw new Error('not possible in this browser')
    return count ? navigator.setAppBadge(count) : navigator.clearAppBadge()
  })
}
