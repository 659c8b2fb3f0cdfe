import { device, type MotionReading } from '@/runtime/device'
import { files } from '@/runtime/files'
import { media, type Player } from '@/runtime/media'
import { net, type NetworkReport } from '@/runtime/net'
import { plugins, type AppleAccount } from '@/runtime/plugins'
import { $native } from '../native'
import type { PermissionResult } from '../permission'
import { check, checkForm, toText } from '../utils'
import { toast } from './dialogs'

/** The app's own ringtone, since web pages can't access those of the phone. */
const SYSTEM_SOUND = '_www/static/audio/tixing.mp3'

/** Plays a sound once. The returned player can be used to stop it. */
export function ringtone(source = '', system = false): Player {
  return media.play(system ? files.localUrl(SYSTEM_SOUND) : source)
}

export async function dial(phone: unknown): Promise<void> {
  const number = toText(phone).replace('tel:', '').trim()
  if (!number) throw 'phone is empty'
  if (!checkForm(number, 'phone') && !checkForm(number, 'tel')) throw 'phone is not valid'
  await $native.judgePermission('phone')
  await device.dial(number)
}

/**
 * Writes to the clipboard, or reads it if there is no data. With a text as second argument, that is shown after
 * writing; with true, a default text. Errors are then shown as well.
 */
export async function clipboard(data: unknown = '', notice: boolean | string = false): Promise<string> {
  const text = check(data, 'quote') ? JSON.stringify(data) : toText(data)
  if (!text) return device.clipboard.read()
  try {
    await device.clipboard.write(text)
  } catch (error) {
    if (notice) toast('复制失败')
    throw error
  }
  toast(notice === true ? '内容已复制' : notice)
  return text
}

export function clipboardClear(): void {
  device.clipboard.write('').catch(() => undefined)
}

export interface NetworkHandlers {
  onConnected?(networkType: string): void
  onDisconnected?(networkType: string): void
  /** Called before `onConnected`, if the connection was lost before. */
  onRestore?(networkType: string): void
}

/** Reports when the network connection is lost or restored. Returns the function that stops it. */
export function createNetworkMonitor(handlers: NetworkHandlers): () => void {
  let known: boolean | undefined
  let stopped = false

  function report({ isConnected, networkType }: NetworkReport): void {
    const connected = isConnected && networkType !== 'none'
    if (stopped || connected === known) return
    if (connected && known === false) handlers.onRestore?.(networkType)
    known = connected
    if (connected) handlers.onConnected?.(networkType)
    else handlers.onDisconnected?.(networkType)
  }

  const stopListening = net.onNetworkChange(report)
  void net.networkType().then((networkType) => report({ isConnected: Boolean(networkType), networkType }))
  return () => {
    stopped = true
    stopListening()
  }
}

/** Returns the function to pass to `stopDeviceMotion`. */
export function startDeviceMotion(callback: (reading: MotionReading) => void): () => void {
  return device.onMotion(callback)
}

export function stopDeviceMotion(watch?: (() => void) | 0 | null): void {
  if (watch) watch()
}

/** Signs in externally. "weixin" returns the messaging platform's code, "apple" the user's account. */
export async function unilogin(provider?: 'weixin'): Promise<string>
export async function unilogin(provider: 'apple'): Promise<AppleAccount>
export async function unilogin(provider = 'weixin'): Promise<string | AppleAccount> {
  const messenger = plugins.messenger()
  const apple = plugins.appleSignIn()
  if (provider === 'apple' && apple) return (await apple.authorize()).response
  if (provider !== 'weixin' || !messenger) throw { errMsg: 'login:fail no sign-in service on this device' }
  if (!(await messenger.isInstalled()).installed) throw { errMsg: 'login:fail 未安装' }
  return (await messenger.auth({ scope: 'snsapi_userinfo' })).code
}

/** Opens a mini program of the messaging platform, by its id. */
export async function openMpweixin({ gid }: { gid: string }): Promise<void> {
  const messenger = plugins.messenger()
  try {
    if (!(await messenger?.isInstalled())?.installed) return toast('未安装微信,无法打开小程序')
  } catch (error) {
    return toast(`获取分享服务列表失败:${JSON.stringify({ errMsg: String(error) })}`)
  }
  // It isn't an error if the user cancels.
  await messenger?.openMiniProgram({ username: gid }).catch(() => undefined)
}

export async function gotoSetting(key = '', extra = ''): Promise<true> {
  await $native.gotoAppSetting(key, extra)
  return true
}

const PERMISSIONS = ['location', 'camera', 'record', 'album', 'contact', 'calendar', 'push', 'memo'] as const

/** Requests a permission. Resolves even if it is refused; `code` is 1 if it was granted. */
export async function requestPermissionAsync(kind: string, reason = ''): Promise<PermissionResult> {
  const known = PERMISSIONS.find((name) => name === kind)
  if (!known) throw false
  return $native.judgePermission(known, undefined, reason)
}

/** Requests all permissions, one at a time. */
export async function requestPermissionAll(): Promise<PermissionResult[]> {
  const results = []
  for (const kind of PERMISSIONS) results.push(await requestPermissionAsync(kind))
  return results
}

/** Sends the app to the background. Despite its name, it doesn't hide the loading indicator. */
export function hide(): void {
  $native.moveTaskToBack()
}

export function restart(): void {
  device.restart()
}

/** Does nothing. Some screens still call it. */
export function show(): void {}
