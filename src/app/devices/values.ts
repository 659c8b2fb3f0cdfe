/** Passes values from devices to their handlers, and keeps track of battery levels. */
import * as ble from '@/bluetooth/ble'
import { BLE_CODE } from '@/runtime/bluetooth'
import type { Clock, Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import type { BlueDevice } from '@/store'
import { _listenHearateData } from './handlers/heartrate'
import type { HooksOf } from './handlers/hooks'
import { SEPARATOR, type ValueEvent } from './handlers/link'
import type { Links } from './links'
import { findKnown, kindsHolding, remember, updateSlot } from './records'

export type Values = ReturnType<typeof createValues>

type BatteryEvent = ValueEvent & { battery: number }

declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-battery-change': [event: BatteryEvent]
    'bluetooth-infomation-change': [event: ValueEvent]
    'bluetooth-value-change': [event: ValueEvent]
  }
}

const FIRST_READ_DELAY = 500
const READ_RETRY_DELAY = 500
const READ_INTERVAL = 5000

const ignore = () => undefined

/**
 * Returns the device, service and characteristic ids that a call needs, or a falsy value if the
 * device has no battery characteristic with this ability.
 */
function batteryAddress({ deviceId, services }: BlueDevice, ability: 'notify' | 'read') {
  const service = services?.find(({ type }) => type === 'battery')
  const characteristic = service?.characteristics.find(({ properties }) => properties[ability])
  return deviceId && service && characteristic && ([deviceId, service.uuid, characteristic.uuid] as const)
}

/** Stores a device's battery level, and returns its record. A level of 0 means that the device doesn't know it. */
function _listenBatteryData({ deviceId, battery }: Pick<BatteryEvent, 'deviceId' | 'battery'>): BlueDevice {
  const level = { battery: battery || -1 }
  // An unknown device is skipped, as `remember` would add an entry with nothing but an id and a
  // level.
  if (findKnown({ deviceId })) remember({ deviceId, ...level })
  for (const kind of kindsHolding(deviceId)) updateSlot(kind, level)
  return findKnown({ deviceId }) ?? {}
}

export function createValues(clock: Clock, links: Links, hooksOf: HooksOf) {
  /** The next battery reading of each device. There is only one, or each notification would start another series. */
  const reads = new Map<string, Timer>()

  function readLater(deviceId: string, delay: number): void {
    // A new delay replaces the pending one: a notification 2 seconds after the last one moves the
    // next read from 3 to 5 seconds ahead.
    clock.clearTimeout(reads.get(deviceId))
    const timer = clock.setTimeout(() => _readBattery({ deviceId }), delay)
    reads.set(deviceId, timer)
  }

  /** Subscribes to the device's battery level. Returns false if it has none. */
  function _notifyBattery(record: BlueDevice): boolean {
    const known = findKnown(record)
    const address = batteryAddress(record, 'notify')
    if (!known?.services?.length || !address) return false
    // The first read waits until the subscription has succeeded; if that fails, no series starts.
    // The result is true either way, as it only tells that there is a battery level to subscribe
    // to.
    if (known.connected) ble.notify(...address).then(() => readLater(address[0], FIRST_READ_DELAY), ignore)
    return true
  }

  // Requests one reading. The value isn't handled here: it comes in through `route`, where
  // `takeBattery` plans the next read. Returns false only if no battery address is known.
  function _readBattery(record: BlueDevice): boolean {
    const known = findKnown(record)
    const address = known && batteryAddress(known, 'read')
    if (!address) return false
    // Without a connection nothing is read or planned, so the series ends here until a new
    // subscription or battery value starts it again.
    if (!known.connected) return true
    ble.read(...address).catch((reason: unknown) => {
      // Only a missing service is tried again, after half a second. Other failures end the series.
      if (ble.getError(BLE_CODE.noService, reason)) readLater(address[0], READ_RETRY_DELAY)
    })
    return true
  }

  function takeBattery(value: ValueEvent): void {
    // The level is the first byte: '56' gives 86, and an empty value gives -1. A 0 stays 0 in the
    // event, although the records get -1.
    const event = { ...value, battery: ble.hex2decArr(value.hex, SEPARATOR)[0] ?? -1 }
    _listenBatteryData(event)
    events.emit('bluetooth-battery-change', event)
    readLater(event.deviceId, READ_INTERVAL)
  }

  function route(report: ble.ValueReport): void {
    const event = { ...report, hex: ble.ab2hex(report.value, SEPARATOR) }
    const { deviceId } = event
    // A device that holds no slot is disconnected as soon as it sends something. This isn't
    // awaited, and the value is still passed on below.
    if (!kindsHolding(deviceId).length) links.disconnect({ deviceId }).catch(ignore)
    const service = ble.serviceKind(event.serviceId)
    if (service === 'information') return events.emit('bluetooth-infomation-change', event)
    if (service === 'battery') return takeBattery(event)
    // Unlike the two kinds above, heart rates go on to the device's own hook and to the general
    // event.
    if (service === 'heartrate') _listenHearateData(event)
    hooksOf(findKnown({ deviceId }) ?? {})?.listen?.(event)
    events.emit('bluetooth-value-change', event)
  }

  function _onValueChange(): void {
    ble.onValueChange((report) => report && route(report))
  }

  return { _onValueChange, _notifyBattery, _readBattery, _listenBatteryData }
}
