import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { canAsk, permissions, type PermissionKind, type PermissionState } from '@/runtime/permissions'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'permission-request': [names: string[]]
    'permission-confirm': [names: string[]]
    'permission-complete': [answers: Record<string, PermissionState>]
  }
}

interface PermissionEntry {
  text: string
  /** Android's permission names without their prefix, joined by ",". */
  permission: string
  /** The related settings page, by its Android name. */
  action: string
}

export interface PermissionResult {
  /** 1 granted, 0 refused this time, -1 refused for good, -2 unknown permission. */
  code: number
  message: string
}

interface SystemAnswer {
  granted: string[]
  deniedPresent: string[]
}

interface RequestResult extends PermissionResult {
  result: SystemAnswer
  granted: string[]
  deniedPresent: string[]
  deniedAlways: string[]
}

const PREFIX = 'android.permission.'
const REFUSED = '拒绝本次申请权限'

function entry(text: string, permission = '', action = ''): PermissionEntry {
  return { text, permission, action }
}

/** The names that screens use for permissions. If several include the same Android name, the first one counts. */
export const permissionKeywords = {
  location: entry('定位', 'ACCESS_FINE_LOCATION', 'LOCATION_SOURCE_SETTINGS'),
  blelocation: entry('定位', 'ACCESS_COARSE_LOCATION', 'LOCATION_SOURCE_SETTINGS'),
  camera: entry('摄像头', 'CAMERA'),
  record: entry('麦克风', 'RECORD_AUDIO'),
  push: entry('推送', '', 'APP_NOTIFICATION_SETTINGS'),
  read: entry('存储读取', 'READ_EXTERNAL_STORAGE'),
  album: entry('相册', 'WRITE_EXTERNAL_STORAGE'),
  storage: entry('存储写入', 'WRITE_EXTERNAL_STORAGE'),
  contact: entry('通讯录', 'READ_CONTACTS,WRITE_CONTACTS'),
  calendar: entry('日历', 'READ_CALENDAR,WRITE_CALENDAR'),
  sms: entry('短信', 'READ_SMS'),
  phone: entry('电话', 'CALL_PHONE'),
  sensor: entry('传感器', 'BODY_SENSORS'),
  memo: entry('备忘录'),
}

type PermissionKeyword = keyof typeof permissionKeywords

const names = (...short: string[]) => short.map((name) => PREFIX + name)

/** Permission groups of newer Android versions. The last one is the access to all files, which has no name. */
export const permissionGroups = {
  CAMERA: names('CAMERA'),
  MICROPHONE: names('RECORD_AUDIO'),
  RECORD: names('RECORD_AUDIO'),
  PHOTO: names('READ_MEDIA_IMAGES', 'READ_MEDIA_VIDEO', 'READ_EXTERNAL_STORAGE'),
  LOCATION_WHEN_IN_USE: names('ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION'),
  LOCATION_ALWAYS: names('ACCESS_BACKGROUND_LOCATION'),
  BLUETOOTH: names('BLUETOOTH_SCAN', 'BLUETOOTH_CONNECT'),
  NEARBY_DEVICES: names('BLUETOOTH_SCAN', 'BLUETOOTH_CONNECT', 'NEARBY_WIFI_DEVICES'),
  CONTACTS: names('READ_CONTACTS'),
  CALENDAR: names('READ_CALENDAR'),
  NOTIFICATION: names('POST_NOTIFICATIONS'),
  STORAGE: names('READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'),
  STORAGE_ALL_FILES: names(),
}

type PermissionGroup = keyof typeof permissionGroups

const GROUP_NAMES: Record<PermissionGroup, string> = {
  CAMERA: '摄像头',
  MICROPHONE: '麦克风',
  RECORD: '麦克风',
  PHOTO: '相册',
  LOCATION_WHEN_IN_USE: '定位',
  LOCATION_ALWAYS: '后台定位',
  BLUETOOTH: '蓝牙',
  NEARBY_DEVICES: '附近设备',
  CONTACTS: '通讯录',
  CALENDAR: '日历',
  NOTIFICATION: '通知',
  STORAGE: '存储',
  STORAGE_ALL_FILES: '所有文件访问',
}

/** The runtime's name for each Android permission. */
const KINDS: [names: RegExp, kind: PermissionKind][] = [
  [/^CAMERA$/, 'camera'],
  [/^RECORD_AUDIO$/, 'microphone'],
  [/_LOCATION$/, 'location'],
  [/^POST_NOTIFICATIONS$/, 'notifications'],
  [/_EXTERNAL_STORAGE$/, 'files'],
  [/^READ_MEDIA_/, 'album'],
  [/^CALL_PHONE$/, 'phone'],
  [/_CONTACTS$/, 'contacts'],
  [/_CALENDAR$/, 'calendar'],
  [/^BODY_SENSORS$/, 'sensors'],
  [/^(BLUETOOTH_|NEARBY_)/, 'bluetooth'],
]

function kindOf(name: string): PermissionKind | undefined {
  const short = name.replace(PREFIX, '')
  return KINDS.find(([pattern]) => pattern.test(short))?.[1]
}

function isKeyword(word: string): word is PermissionKeyword {
  return Object.hasOwn(permissionKeywords, word)
}

function isGroup(word: string): word is PermissionGroup {
  return Object.hasOwn(permissionGroups, word)
}

/**
 * The entry for a keyword. A full Android name gives only the settings page of the entry for exactly that permission.
 */
export function permissionInfo(keyword: unknown): PermissionEntry | string | Record<string, never> {
  if (typeof keyword !== 'string') return {}
  if (!keyword.startsWith(PREFIX)) return isKeyword(keyword) ? permissionKeywords[keyword] : {}
  const name = keyword.slice(PREFIX.length).toUpperCase()
  const found = Object.values(permissionKeywords).find(({ permission }) => permission === name)
  return found ? found.action : {}
}

function namesOf(word: string): string[] {
  // Older versions of Android had no permission for it, so the keyword's entry has no names.
  if (word === 'push') return permissionGroups.NOTIFICATION
  if (isKeyword(word))
    return permissionKeywords[word].permission
      .split(',')
      .filter(Boolean)
      .map((name) => PREFIX + name)
  if (isGroup(word)) return permissionGroups[word]
  const name = word.startsWith(PREFIX) ? word : PREFIX + word
  return kindOf(name) ? [name] : []
}

function resolveNames(wanted: unknown): string[] {
  const words = (Array.isArray(wanted) ? wanted : String(wanted ?? '').split(',')).map(String).filter(Boolean)
  if (!words.length) throw { code: -2, message: '没有指定权限' }
  const unknown = words.find((word) => !namesOf(word).length)
  if (unknown) throw { code: -2, message: `系统没有此权限：${unknown}` }
  return [...new Set(words.flatMap(namesOf))]
}

/** The result of a request, in the terms that Android uses. */
const OUTCOMES: Record<PermissionState, string> = {
  granted: 'grant',
  denied: 'denied',
  refused: 'denied',
  // The system didn't ask, or the user didn't answer.
  prompt: 'denied',
  unsupported: 'unsupported',
}

async function askSystem(requested: string[]): Promise<SystemAnswer> {
  const answers = new Map<PermissionKind | undefined, PermissionState>()
  const stateOf = (name: string) => answers.get(kindOf(name))
  events.emit('permission-request', requested.filter(isOpenQuestion))
  for (const kind of new Set(requested.map(kindOf)))
    if (kind) answers.set(kind, await permissions.request(kind))
  const outcomes = requested.map((name) => [name, OUTCOMES[stateOf(name) ?? 'unsupported']])
  events.emit('permission-complete', Object.fromEntries(outcomes))
  return {
    granted: requested.filter((name) => stateOf(name) === 'granted'),
    deniedPresent: requested.filter((name) => canAsk(stateOf(name) ?? 'unsupported')),
  }
}

function isOpenQuestion(name: string): boolean {
  const kind = kindOf(name)
  return kind !== undefined && canAsk(permissions.state(kind))
}

/** Requests permissions by keyword, group or Android name. Resolves even if they are refused. */
export async function requestAndroidPermissions(wanted: unknown): Promise<RequestResult> {
  const requested = resolveNames(wanted)
  const result = await askSystem(requested)
  const { granted, deniedPresent } = result
  const deniedAlways = requested.filter((name) => !granted.includes(name) && !deniedPresent.includes(name))
  const lists = { result, granted, deniedPresent, deniedAlways }
  if (granted.length === requested.length) return { code: 1, message: '已获取权限', ...lists }
  if (deniedPresent.length) return { code: 0, message: REFUSED, ...lists }
  return { code: -1, message: '永久拒绝申请权限', ...lists }
}

/** Explains why the app needs a permission, before the system asks. Returns whether the user wants to continue. */
async function explain(keyword: string, reason: string): Promise<boolean> {
  const kind = kindOf(resolveNames(keyword)[0])
  if (!kind || !canAsk(await permissions.check(kind))) return true
  const text = isKeyword(keyword) ? permissionKeywords[keyword].text : ''
  const { confirm } = await feedback.modal({ title: `申请${text}权限`, content: reason })
  if (confirm) events.emit('permission-confirm', namesOf(keyword))
  return confirm
}

/** Requests the permission for a keyword. Always resolves; only `code` 1 means granted. */
export async function judgePermission(
  keyword: string,
  callback?: ((result: PermissionResult) => void) | null,
  reason = '',
): Promise<PermissionResult> {
  const ask = async (): Promise<PermissionResult> => {
    if (reason && !(await explain(keyword, reason))) return { code: 0, message: REFUSED }
    return requestAndroidPermissions(keyword)
  }
  const result = await ask().catch((error: PermissionResult) => error)
  callback?.(result)
  return result
}

/** Requests an optional permission, but only if the user hasn't answered yet. Returns whether it is granted. */
export async function offerPermission(keyword: PermissionKeyword): Promise<boolean> {
  const kind = kindOf(resolveNames(keyword)[0])
  const state = kind && (await permissions.check(kind))
  return state === 'prompt' ? (await judgePermission(keyword)).code === 1 : state === 'granted'
}

/** Whether a permission is granted, without asking the user. */
export function checkAndroidPermission(name: string): boolean {
  const kind = kindOf(name)
  return kind !== undefined && permissions.state(kind) === 'granted'
}

/** The same in the form that `$native` provides. The name has no prefix. */
export async function checkAndroid(name: string): Promise<{ code: number }[]> {
  return [{ code: checkAndroidPermission(name) ? 1 : 0 }]
}

export const permissionState = {
  notDetermined: 'notDetermined',
  restricted: 'restricted',
  denied: 'denied',
  granted: 'granted',
  limited: 'limited',
  unsupported: 'unsupported',
} as const

const IOS_STATES = {
  refused: permissionState.notDetermined,
  prompt: permissionState.notDetermined,
  denied: permissionState.denied,
  granted: permissionState.granted,
  unsupported: permissionState.unsupported,
}

const IOS_KINDS: Partial<Record<PermissionGroup, PermissionKind>> = {
  CAMERA: 'camera',
  MICROPHONE: 'microphone',
  PHOTO: 'album',
  LOCATION_WHEN_IN_USE: 'location',
  LOCATION_ALWAYS: 'location',
  BLUETOOTH: 'bluetooth',
  CONTACTS: 'contacts',
  CALENDAR: 'calendar',
  STORAGE: 'files',
}

export function iosPermissionStatus(
  group: PermissionGroup,
): (typeof permissionState)[keyof typeof permissionState] {
  if (group === 'NOTIFICATION') return permissionState.notDetermined
  const kind = IOS_KINDS[group]
  return kind ? IOS_STATES[permissions.state(kind)] : permissionState.unsupported
}

/** Explains that a permission is missing, and offers to open the settings. */
export async function showPermissionDenied(group: PermissionGroup): Promise<void> {
  const { confirm } = await feedback.modal({
    title: '权限提示',
    content: `${GROUP_NAMES[group] ?? ''}权限已被拒绝，请前往系统设置中开启`,
    confirmText: '去设置',
  })
  if (confirm) await openSettings()
}

export async function openSettings(action?: string): Promise<boolean> {
  try {
    await permissions.openSettings(action)
    return true
  } catch {
    feedback.toast({ title: '请在浏览器的网站设置中开启权限', duration: 3000 })
    return false
  }
}
