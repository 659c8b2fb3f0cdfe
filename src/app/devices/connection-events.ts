/** Records when devices connect or disconnect, starts or stops their handlers, and reconnects. */
import * as ble from '@/bluetooth/ble'
import { defined } from '@/bluetooth/frames'
import { parse } from '@/lib/utils'
import type { Clock, Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { state, type BlueDevice } from '@/store'
import type { HooksOf } from './handlers/hooks'
import { getDeviceitem, getIndex } from './identity'
import { isKind, type Kind } from './kinds'
import type { Links } from './links'
import {
  CONNECTED,
  connecting,
  connectionOf,
  findKnown,
  remember,
  setConnection,
  setSlot,
  slotOf,
} from './records'
import type { Values } from './values'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** A device has connected or disconnected. Its handler subscribes a moment later. */
    'bluetooth-connect-change': [device: BlueDevice]
  }
}

/** In ms. Devices refuse requests that come too soon after connecting, or after one another. */
const SETTLE_TIME = 1000
const RECONNECT_DELAY = 3000
const RECONNECT_SPACING = 1000

const ignore = () => undefined

export function createConnectionEvents(clock: Clock, links: Links, values: Values, hooksOf: HooksOf) {
  /**
   * Handles each device's events in order: a disconnect must not overtake a connect that is still reading the services.
   */
  const bookings = new Map<string, Promise<void>>()
  /** The timer for the next step after a device's last event. A new event cancels it. */
  const followUps = new Map<string, Timer>()

  function followUp(deviceId: string, step: () => unknown, delay: number): void {
    followUps.set(deviceId, clock.setTimeout(step, delay))
  }

  async function saveConnect(event: BlueDevice): Promise<BlueDevice> {
    const record = { ...findKnown(event), ...defined({ ...event }) }
    if (!record.services?.length) record.services = await ble.device(record.deviceId ?? '').catch(() => [])
    if (record.connected) record.connecttime = clock.now()
    const saved = parse({ ...record, ...getDeviceitem(record), cmdflag: '' })
    remember(saved, 'first')
    return saved
  }

  /** Binds a device when it connects. */
  function fillSlot(kind: Kind, record: BlueDevice, connected: boolean): void {
    const former = slotOf(kind)
    const isSame = getIndex(former, record)
    if (!isSame && !connected) return
    if (!isSame) links.disconnect(former).catch(ignore)
    setSlot(kind, {
      ...(isSame && former),
      ...record,
      ...(typeof record.RSSI === 'number' && { rssi: record.RSSI }),
      cmdflag: '',
      connected: connected ? CONNECTED : 0,
      battery: -1,
      autoable: former.autoable ?? 0,
      ...(kind === 'yasee' && { urine: former.urine ?? 0 }),
    })
  }

  function saveConnect2(record: BlueDevice, connected: boolean): void {
    const { deviceId, services, type } = record
    if (!deviceId) return
    const isExpected = !connected && (connectionOf(deviceId)?.delable || links.isDismissed(deviceId))
    setConnection(deviceId, isExpected ? undefined : { deviceId, connected, savetime: clock.now() })
    if (services?.length && isKind(type)) fillSlot(type, record, connected)
  }

  function startHandler(deviceId: string, record: BlueDevice): void {
    const start = () => hooksOf(record)?.connect()
    if (values._notifyBattery(record)) followUp(deviceId, start, SETTLE_TIME)
    else start()
  }

  async function book(deviceId: string, event: BlueDevice): Promise<void> {
    const connected = Boolean(event.connected)
    const record = await saveConnect(event)
    // The user disconnected the device while its services were being read, so disconnect it again.
    if (connected && links.isDismissed(deviceId)) return void ble.disconnect(deviceId).catch(ignore)
    saveConnect2(record, connected)
    clock.clearTimeout(followUps.get(deviceId))
    if (connected) followUp(deviceId, () => startHandler(deviceId, record), SETTLE_TIME)
    else {
      links.tearDown(deviceId)
      followUp(deviceId, () => _reconnect(event), RECONNECT_DELAY)
    }
    events.emit('bluetooth-connect-change', record)
  }

  async function onConnectChange(event: BlueDevice): Promise<void> {
    const { deviceId } = event
    if (!deviceId) return
    connecting(deviceId, false)
    const booking = Promise.resolve(bookings.get(deviceId)).then(() => book(deviceId, event))
    bookings.set(deviceId, booking.catch(ignore))
    await booking
  }

  /** Reconnects the event's device, or by default all devices that have lost the connection. */
  async function _reconnect(event: BlueDevice = {}): Promise<void> {
    for (const deviceId of Object.keys(state.vuex_connectDevices)) {
      const entry = connectionOf(deviceId)
      if (!entry || entry.connected || entry.delable || (event.deviceId || deviceId) !== deviceId) continue
      links.connect(deviceId, true).catch(ignore)
      await new Promise<void>((resolve) => clock.setTimeout(resolve, RECONNECT_SPACING))
    }
  }

  function _onConnectionChange(): void {
    ble.onConnectChange((event) => event && void onConnectChange(event))
  }

  return { onConnectChange, saveConnect, saveConnect2, _reconnect, _onConnectionChange }
}
