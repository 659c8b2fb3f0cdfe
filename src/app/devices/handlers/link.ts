/** Shared by all handlers: finds the bound device's characteristics, subscribes, writes and reports errors. */
import * as ble from '@/bluetooth/ble'
import type { DeviceConfig } from '@/bluetooth/frames'
import { BLE_CODE } from '@/runtime/bluetooth'
import { events } from '@/runtime/events'
import type { BlueDevice, DeviceService } from '@/store'

/** Separates the bytes in a value's `hex`. */
export const SEPARATOR = '-'

export interface ValueEvent extends ble.ValueReport {
  hex: string
}

export interface Target {
  fitem: BlueDevice
  sitem: DeviceService
  notifyitem: ble.Characteristic
}

export interface CommandTarget extends Target {
  writeitem: ble.Characteristic
}

type ErrorEvent = `bluetooth-${'heartrate' | 'vantor' | 'treadmill' | 'bike' | 'yasee'}-error`
type ErrorEvents = Record<ErrorEvent, [text: string]>

declare module '@/runtime/events' {
  interface GlobalEvents extends ErrorEvents {}
}

type Prefixes = Pick<DeviceConfig, 'notify' | 'write'> & { service?: string }

/** Finds the characteristics for sending commands, or says what is missing. The names are used in that text. */
export function findTarget(
  fitem: BlueDevice,
  { service, notify, write }: Prefixes,
  name: string,
  shortName = name,
): CommandTarget | string {
  if (!fitem.deviceId) return `未选择${name}`
  if (!fitem.services?.length) return `未找到${name}服务`
  const [sitem] = ble.serviceFilter(fitem.services, { service, notify, write })
  if (!sitem) return `未找到${name}主服务`
  if (!sitem.characteristics.length) return `${shortName}主服务无特征值`
  const [notifyitem, writeitem] = [notify, write].map((prefix) =>
    sitem.characteristics.find(({ uuid }) => ble.lower(uuid).startsWith(prefix)),
  )
  if (!notifyitem) return `${shortName}未找到订阅特征`
  if (!notifyitem.properties.notify) return `${shortName}不支持订阅信息`
  if (!writeitem) return `${shortName}未找到写特征`
  if (!writeitem.properties.write) return `${shortName}不支持写`
  return { fitem, sitem, notifyitem, writeitem }
}

const addressOf = ({ fitem, sitem }: Target, { uuid }: ble.Characteristic) =>
  [fitem.deviceId ?? '', sitem.uuid, uuid] as const

/** Subscribes to the device's notifications. Returns whether it succeeded. */
export function subscribe(target: Target): Promise<boolean> {
  return ble.notify(...addressOf(target, target.notifyitem)).then(
    () => true,
    () => false,
  )
}

/** Writes to the device. `onRefused` is called if it isn't ready for writes; other errors are ignored. */
export function write(target: CommandTarget, value: ArrayBuffer, onRefused?: () => void): void {
  ble.write(...addressOf(target, target.writeitem), value).catch((reason: unknown) => {
    if (ble.getError(BLE_CODE.notPermitted, reason)) onRefused?.()
  })
}

/** Encodes a command; false if it doesn't exist or a value is out of range. */
export function encode(command: () => string): ArrayBuffer | false {
  try {
    return ble.hex2ab(command())
  } catch {
    return false
  }
}

/** Gives access to the bound device of a kind. Problems are reported as the kind's error event. */
export class BoundLink<Found extends Target> {
  constructor(
    private readonly errorEvent: ErrorEvent,
    private readonly lookUp: () => Found | string,
    private readonly notConnected: string,
  ) {}

  fail(text: string): false {
    events.emit(this.errorEvent, text)
    return false
  }

  connected(): Found | false {
    const target = this.find()
    return target && (target.fitem.connected ? target : this.fail(this.notConnected))
  }

  subscribe(): boolean {
    const target = this.connected()
    if (target) void subscribe(target)
    return Boolean(target)
  }

  /** Unsubscribes, even if the device is no longer connected. */
  unsubscribe(): boolean {
    const target = this.find()
    if (target) ble.notifyCancel(...addressOf(target, target.notifyitem)).catch(() => undefined)
    return Boolean(target)
  }

  private find(): Found | false {
    const target = this.lookUp()
    return typeof target === 'string' ? this.fail(target) : target
  }
}
