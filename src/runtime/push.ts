import type { PushNotificationSchema } from '@capacitor/push-notifications'
import { clock } from './clock'
import { device } from './device'
import { EventBus } from './events'
import { permissions } from './permissions'
import { plugins } from './plugins'

/** A notification came, or somebody tapped one. */
export interface PushMessage {
  type: 'receive' | 'click'
  data: {
    title: string
    content: string
    /** What its sender added for the app. */
    payload: unknown
  }
}

interface Notice {
  title?: string
  content: string
  payload?: object
  /** False: the one before stays. */
  cover?: boolean
}

/** Of the notifications that give way to each other. */
const COVERED_ID = 1

const REPEAT_TIME = 1000

const bus = new EventBus()
let lastTap = { text: '', time: 0 }
/** Counts on from the time, since those of an earlier run may still be on show. */
let lastId = Math.trunc(Date.now() / 1000) % 2 ** 30
let listening = false
let localTaps: Promise<unknown> | undefined

const local = () => import('@capacitor/local-notifications')

/** The id by which the push service knows this device. Only a shell that brings such a service has one. */
function clientId(): Promise<string> {
  const remote = plugins.pushNotifications()
  return new Promise((resolve, reject) => {
    const refuse = (reason = '') => reject({ errMsg: `getPushClientId:fail ${reason}` })
    if (!remote) return refuse('no push service on this device')
    void remote.addListener('registration', ({ value }) => (value ? resolve(value) : refuse()))
    void remote.addListener('registrationError', ({ error }) => refuse(error))
    remote.register().catch((error) => refuse(String(error)))
  })
}

/** An iPhone may report the tap that started the app twice. */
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

/** Some services carry only texts, so the app's record comes as JSON under one name. */
function tellRemote(type: PushMessage['type'], { title, body, data }: PushNotificationSchema): void {
  tell(type, title, body, data?.payload ?? data)
}

function listen(): void {
  const remote = plugins.pushNotifications()
  void remote?.addListener('pushNotificationReceived', (notice) => tellRemote('receive', notice))
  void remote?.addListener('pushNotificationActionPerformed', (tap) => tellRemote('click', tap.notification))
  // A phone may have opened the app for a tap; in a browser only the notifications of this run count.
  if (device.isNative) void hearLocalTaps()
}

function hearLocalTaps(): Promise<unknown> {
  const add = async () => {
    const { LocalNotifications } = await local()
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => {
      // A browser leaves its window where it was.
      if (!device.isNative) window.focus()
      tell('click', notification.title, notification.body, notification.extra)
    })
  }
  return (localTaps ??= add().catch(() => (localTaps = undefined)))
}

/** Remote and local notifications, as they come and as they are tapped. Gives the function that ends it. */
function onMessage(fn: (message: PushMessage) => void): () => void {
  if (!listening) listen()
  listening = true
  return bus.on('message', fn)
}

/** Shows a notification of the app's own. */
async function notify({ title = '', content, payload, cover = true }: Notice): Promise<void> {
  if (permissions.state('notifications') !== 'granted') throw { errMsg: 'createPushMessage:fail not allowed' }
  const { LocalNotifications } = await local()
  await hearLocalTaps()
  const notification = { id: cover ? COVERED_ID : ++lastId, title, body: content, extra: payload }
  // From Android 14 on, an exact notification opens the system's alarm settings.
  const notifications = [{ ...notification, isExactNotification: false }]
  await LocalNotifications.schedule({ notifications }).catch((error) => {
    throw { errMsg: `createPushMessage:fail ${error instanceof Error ? error.message : error}` }
  })
}

export const push = { clientId, onMessage, notify }
