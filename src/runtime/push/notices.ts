import type { PushNotificationSchema } from '@capacitor/push-notifications'
import { clock } from '../clock'
import { device } from '../device'
import { EventBus } from '../events'
import { permissions } from '../permissions'
import { plugins } from '../plugins'

/** A notification that arrived or was tapped. */
export interface PushMessage {
  type: 'receive' | 'click'
  data: {
    title: string
    content: string
    /** The data that the sender added for the app. */
    payload: unknown
  }
}

interface Notice {
  title?: string
  content: string
  payload?: object
  /** Whether it replaces the previous notification; true by default. */
  cover?: boolean
}

/** The id shared by notifications that replace each other. */
const COVERED_ID = 1

const REPEAT_TIME = 1000

/** Android shows banners only for a channel of high importance. Its manifest names this one for push messages. */
const CHANNEL = { id: 'notices', name: '消息通知', importance: 4, vibration: true } as const

const bus = new EventBus()
let lastTap = { text: '', time: 0 }
/** Notification ids start from the current time, so as not to clash with those of an earlier run. */
let lastId = Math.trunc(Date.now() / 1000) % 2 ** 30
let listening = false
let localTaps: Promise<unknown> | undefined

const local = () => import('@capacitor/local-notifications')

/** The id under which the push service knows this device. Rejects unless the native shell includes one. */
export function clientId(): Promise<string> {
  const remote = plugins.pushNotifications()
  return new Promise((resolve, reject) => {
    const refuse = (reason = '') => reject({ errMsg: `getPushClientId:fail ${reason}` })
    if (!remote) return refuse('no push service on this device')
    void remote.addListener('registration', ({ value }) => (value ? resolve(value) : refuse()))
    void remote.addListener('registrationError', ({ error }) => refuse(error))
    remote.register().catch((error) => refuse(String(error)))
  })
}

/** Whether a tap was reported before: iPhones may report the tap that opened the app twice. */
function isRepeated(message: PushMessage): boolean {
  const tap = { text: JSON.stringify(message), time: clock.now() }
  const isSame = tap.text === lastTap.text && tap.time - lastTap.time < REPEAT_TIME
  lastTap = tap
  return isSame
}

function tell(type: PushMessage['type'], title = '', content = '', payload?: unknown): void {
  const message: PushMessage = { type, data: { title, content, payload } }
  if (type !== 'click' || !isRepeated(message)) bus.emit('message', message)
}

/** Reports a remote notification. Some services only transport texts, so the data may be JSON in `payload`. */
function tellRemote(type: PushMessage['type'], { title, body, data }: PushNotificationSchema): void {
  tell(type, title, body, data?.payload ?? data)
}

function listen(): void {
  const remote = plugins.pushNotifications()
  void remote?.addListener('pushNotificationReceived', (notice) => tellRemote('receive', notice))
  void remote?.addListener('pushNotificationActionPerformed', (tap) => tellRemote('click', tap.notification))
  // On a phone, a tap may have opened the app. In a browser, only notifications from this run can be tapped.
  if (device.isNative) void hearLocalTaps()
}

function hearLocalTaps(): Promise<unknown> {
  const add = async () => {
    const { LocalNotifications } = await local()
    // Rejected by systems without channels.
    await LocalNotifications.createChannel(CHANNEL).catch(() => undefined)
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => {
      // Browsers don't bring the window to the front by themselves.
      if (!device.isNative) window.focus()
      tell('click', notification.title, notification.body, notification.extra)
    })
  }
  return (localTaps ??= add().catch(() => (localTaps = undefined)))
}

/** Reports notifications when they arrive or are tapped. Returns the function that stops it. */
export async function onMessage(fn: (message: PushMessage) => void): Promise<() => void> {
  if (!listening) listen()
  listening = true
  return bus.on('message', fn)
}

/** Shows a local notification. */
export async function notify({ title = '', content, payload, cover = true }: Notice): Promise<void> {
  if (permissions.state('notifications') !== 'granted') throw { errMsg: 'createPushMessage:fail not allowed' }
  const { LocalNotifications } = await local()
  await hearLocalTaps()
  const id = cover ? COVERED_ID : ++lastId
  const notification = { id, title, body: content, extra: payload, channelId: CHANNEL.id }
  // From Android 14 on, an exact notification would open the system's alarm settings.
  const notifications = [{ ...notification, isExactNotification: false }]
  await LocalNotifications.schedule({ notifications }).catch((error) => {
    throw { errMsg: `createPushMessage:fail ${error instanceof Error ? error.message : error}` }
  })
}
