import { device, type MotionReading } from '@/runtime/device'
import { files } from '@/runtime/files'
import { media, type Player } from '@/runtime/media'
import { net, type NetworkReport } from '@/runtime/net'
import { plugins, type AppleAccount } from '@/runtime/plugins'
import { $native } from '../native'
import type { PermissionResult } from '../permission'
import { check, checkForm, toText } from '../utils'
import { toast } from './dialogs'

/** No page can reach the phone's own ringtones, so the app brings its sound along. */
const SYSTEM_SOUND = '_www/static/audio/tixing.mp3'

/** Plays a sound once; the caller may stop the player that it returns. */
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
 * Without data the clipboard is read, else written. A text as second argument is shown once it is written, true
 * shows the usual words; a failure then shows, too.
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
  /** Before `onConnected`, when the connection had been lost. */
  onRestore?(networkType: string): void
}

/** Tells of each change between connected and not. Gives the function that ends it. */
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

/** Gives the watch, for `stopDeviceMotion`. */
export function startDeviceMotion(callback: (reading: MotionReading) => void): () => void {
  return device.onMotion(callback)
}

export function stopDeviceMotion(watch?: (() => void) | 0 | null): void {
  if (watch) watch()
}

/** The external sign-in: "weixin" gives the messaging platform's code, "apple" the person's account there. */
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

/** Opens a mini application of the messaging platform, by the id that it has there. */
export async function openMpweixin({ gid }: { gid: string }): Promise<void> {
  const messenger = plugins.messenger()
  try {
    if (!(await messenger?.isInstalled())?.installed) return toast('未安装微信,无法打开小程序')
  } catch (error) {
    return toast(`获取分享服务列表失败:${JSON.stringify({ errMsg: String(error) })}`)
  }
  // A call that the user cancels there is no failure.
  await messenger?.openMiniProgram({ username: gid }).catch(() => undefined)
}

export async function gotoSetting(key = '', extra = ''): Promise<true> {
  await $native.gotoAppSetting(key, extra)
  return true
}

const PERMISSIONS = ['location', 'camera', 'record', 'album', 'contact', 'calendar', 'push', 'memo'] as const

/** A refusal is an answer, too: `code` is 1 when granted. */
export async function requestPermissionAsync(kind: string, reason = ''): Promise<PermissionResult> {
  const known = PERMISSIONS.find((name) => name === kind)
  if (!known) throw false
  return $native.judgePermission(known, undefined, reason)
}

/** One question after the other. */
export async function requestPermissionAll(): Promise<PermissionResult[]> {
  const results = []
  for (const kind of PERMISSIONS) results.push(await requestPermissionAsync(kind))
  return results
}

/** Sends the app to the background; it hides no indicator. */
export function hide(): void {
  $native.moveTaskToBack()
}

export function restart(): void {
  device.restart()
}

/** Kept for screens that call it. */
export function show(): void {}
