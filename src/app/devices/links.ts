/** Connects and disconnects devices. Errors are texts. */
import { watch } from 'vue'
import * as ble from '@/bluetooth/ble'
import { BLE_CODE } from '@/runtime/bluetooth'
import type { Clock } from '@/runtime/clock'
import { device as phone } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { askForTap } from '@/runtime/tap'
import { state, type BlueDevice } from '@/store'
import { radio } from '../mixin-bluetooth'
import { error } from './adapter'
import type { HooksOf } from './handlers/hooks'
import { getDeviceitem, getIndex2 } from './identity'
import {
  CONNECTED,
  connecting,
  connectionOf,
  findKnown,
  kindsHolding,
  knownBy,
  remember,
  setConnection,
  slotOf,
} from './records'
import type { Scanner } from './scanner'

export type Links = ReturnType<typeof createLinks>

interface ConnectOptions {
  /** In seconds if below 30, otherwise in ms. */
  timeout?: number
}

const RETRY_DELAY = 3000
const ALREADY_CONNECTED = [BLE_CODE.alreadyConnected, -1]

function withKnownFields(found: BlueDevice): BlueDevice {
  const known = state.vuex_blueDevices
  if (!known.length) return found
  const byId = known.find(({ deviceId }) => deviceId === found.deviceId) ?? found
  const byName = known.find(({ name }) => name && name === byId.name) ?? byId
  const { deviceId, name, advertisServiceUUIDs, advertisDatas, type, services } = byName
  return { deviceId, name, connected: CONNECTED, advertisServiceUUIDs, advertisDatas, type, services }
}

/** The devices connected to the phone, or the one with this id or name ({} if there is none). */
function getConnectAll(key?: ''): Promise<BlueDevice[]>
function getConnectAll(key: string): Promise<BlueDevice>
async function getConnectAll(key = ''): Promise<BlueDevice[] | BlueDevice> {
  const devices = (await ble.connectedDevices()).map(withKnownFields)
  if (!key) return devices
  const isMeant = ({ deviceId, name }: BlueDevice) => [deviceId, name].map(ble.lower).includes(ble.lower(key))
  return devices.find(isMeant) ?? {}
}

const findDevice = (devices: BlueDevice[], keys: string[]) =>
  devices.map(getDeviceitem).find((device) => getIndex2(device, keys))

/** After a reload, browsers can only connect to a device that the user chooses again. */
async function needsChooser(deviceId: string): Promise<boolean> {
  return !phone.isNative && !(await ble.devices()).some((found) => found.deviceId === deviceId)
}

/** Whether a search can start. Browsers only open their device chooser after a tap. */
async function maySearch(): Promise<boolean> {
  return phone.isNative || navigator.userActivation?.isActive !== false || askForTap()
}

const switchedOn = () => new Promise((resolve) => watch(() => radio.available, resolve, { once: true }))

export function createLinks(
  clock: Clock,
  scanner: Scanner,
  hooksOf: HooksOf,
  onConnectChange: (event: BlueDevice) => Promise<void>,
) {
  /** The current connection attempts of each device share a token. If the user disconnects it, this becomes null. */
  const tokens = new Map<string, symbol | null>()
  let cancelSearch: (() => void) | undefined

  /** Whether the user disconnected the device and nobody has requested it since. */
  const isDismissed = (deviceId: string) => tokens.get(deviceId) === null

  /** The devices that should be connected, including those waiting for the next attempt. */
  const wantedIds = () => [...tokens.keys()].filter((deviceId) => !isDismissed(deviceId))

  function want(deviceId: string): () => boolean {
    const token = tokens.get(deviceId) ?? Symbol(deviceId)
    tokens.set(deviceId, token)
    return () => tokens.get(deviceId) === token
  }

  /** Uses an existing connection. Android also lists those of other apps, but their values don't arrive here. */
  async function adopt(key: string): Promise<boolean> {
    const device = await getConnectAll(key).catch((): BlueDevice => ({}))
    if (!device.deviceId || !connectionOf(device.deviceId)?.connected) return false
    await onConnectChange({ ...device, connected: true })
    return true
  }

  /** Connects a device. With `persistent`, it tries until it succeeds, times out or the user disconnects the device. */
  async function connect(
    key = '',
    persistent = false,
    { timeout = 0 }: ConnectOptions = {},
  ): Promise<string> {
    if (!key) throw 'deviceId is empty'
    const deviceId = knownBy(key)?.deviceId || key
    const isWanted = want(deviceId)
    if (!persistent && (await adopt(deviceId))) return deviceId
    while (isWanted()) {
      // While Bluetooth is off, Android would ask the user to switch it on for each attempt.
      if (persistent && !radio.available) {
        await switchedOn()
        continue
      }
      connecting(deviceId, true)
      try {
        await ble.connect(deviceId, timeout)
        return deviceId
      } catch (reason) {
        connecting(deviceId, false)
        if (ALREADY_CONNECTED.some((code) => ble.getError(code, reason))) return deviceId
        if (!persistent || (timeout && ble.getError(BLE_CODE.timeout, reason))) throw error(reason)
      }
      await new Promise<void>((resolve) => clock.setTimeout(resolve, RETRY_DELAY))
    }
    throw error(BLE_CODE.notConnected)
  }

  async function search(keys: string[], { timeout = 0 }: ConnectOptions): Promise<BlueDevice> {
    if (!(await maySearch())) throw error(BLE_CODE.cancelled)
    cancelSearch?.()
    const hideLoading = feedback.loading({ title: '搜索中...', mask: true, duration: timeout * 1000 })
    return new Promise((resolve, reject) => {
      const end = (settle: () => void) => {
        if (cancelSearch !== cancel) return
        cancelSearch = undefined
        hideLoading()
        settle()
      }
      const cancel = (cancelSearch = () => end(() => reject(error(BLE_CODE.cancelled))))
      const onReport = (devices: BlueDevice[]) => {
        const found = findDevice(devices, keys)
        if (found?.deviceId) end(() => resolve(found))
      }
      scanner.start({ timeout, interval: 1 }, onReport, false).catch((text) => end(() => reject(text)))
    })
  }

  /** Connects a device by its id, address or name. Unknown devices are searched for. */
  async function connectName(key = '', persistent = false, options: ConnectOptions = {}): Promise<string> {
    if (!key) throw 'name is empty'
    const { deviceId, name = '' } = knownBy(key) ?? {}
    if (deviceId && !(await needsChooser(deviceId))) return connect(deviceId, persistent, options)
    // By name, too, since a browser that has forgotten a device may give it a new id.
    const keys = [key, name]
    // A device that another app uses doesn't advertise, so a search wouldn't find it.
    const held = findDevice(await ble.connectedDevices().catch(() => []), keys)
    const found = held ?? (await search(keys, options))
    remember(found)
    await stop()
    return connect(found.deviceId, persistent, options)
  }

  /** Records that the user disconnected a device, and stops all attempts to reconnect it. */
  function clearConnect({ deviceId }: BlueDevice): void {
    if (!deviceId) return
    tokens.set(deviceId, null)
    const entry = connectionOf(deviceId)
    if (entry) setConnection(deviceId, entry.connected ? { ...entry, delable: true } : undefined)
    connecting(deviceId, false)
  }

  /** Calls the handlers' disconnect functions, but only for the bound device: they would stop that one, too. */
  function tearDown(deviceId: string): void {
    for (const kind of kindsHolding(deviceId)) hooksOf({ ...slotOf(kind), type: kind })?.disconnect()
  }

  async function disconnect(device?: BlueDevice) {
    if (!device || ble.empty(device)) throw 'disconnect device is emtpy'
    const deviceId = device.deviceId || findKnown(device)?.deviceId
    if (!deviceId) throw 'disconnect deviceId is emtpy'
    clearConnect({ deviceId })
    tearDown(deviceId)
    return ble.disconnect(deviceId)
  }

  /** Stops scanning, and disconnects these devices, given as a list or a comma-separated text. */
  async function stop(deviceIds: string | string[] = []): Promise<void> {
    const ids = String(deviceIds).split(',').filter(Boolean)
    cancelSearch?.()
    await Promise.allSettled([...ids.map((deviceId) => disconnect({ deviceId })), ble.stop()])
  }

  return {
    getConnectAll,
    connect,
    connectName,
    disconnect,
    stop,
    clearConnect,
    isDismissed,
    wantedIds,
    tearDown,
  }
}
