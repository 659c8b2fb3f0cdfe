/*
 * Builds the device manager from its parts and merges their methods into one object. The parts are
 * created in order of dependency: the scanner feeds the links, values and connection events build
 * on the links, and binding uses the scanner and the links. They share the given clock, the hook
 * table and the records in the store. `initBluetooth` has to run first, because its callback
 * attaches the listeners that bring in connection changes and values.
 */
import type { Clock } from '@/runtime/clock'
import * as adapter from './adapter'
import { createBinding } from './binding'
import { createConnectionEvents } from './connection-events'
import { createBike2 } from './handlers/bike2'
import * as heartrate from './handlers/heartrate'
import { hookTable } from './handlers/hooks'
import { SEPARATOR } from './handlers/link'
import { powerBike } from './handlers/power-bike'
import { createScale } from './handlers/scale'
import { createTreadmill } from './handlers/treadmill'
import { createVantor } from './handlers/vantor'
import { createYasee } from './handlers/yasee'
import { createYaseeBinding } from './handlers/yasee-binding'
import * as identity from './identity'
import { setDevicetype, typeDevices2 } from './kinds'
import { createLinks } from './links'
import * as qrText from './qr-text'
import * as records from './records'
import { createScanner } from './scanner'
import { createValues } from './values'

export type DeviceManager = ReturnType<typeof createDeviceManager>

export function createDeviceManager(clock: Clock) {
  // The handlers are used twice: as the source of the hook table, and as methods of the manager.
  const handlers = {
    ...heartrate,
    ...powerBike,
    ...createVantor(clock),
    ...createTreadmill(clock),
    ...createBike2(clock),
    ...createYasee(clock),
  }
  const hooksOf = hookTable(handlers)
  const scanner = createScanner(clock)
  // `links` and `connections` depend on each other: a connection event may lead to connecting or disconnecting.
  const links = createLinks(clock, scanner, hooksOf, (event) => connections.onConnectChange(event))
  const values = createValues(clock, links, hooksOf)
  // No connection event may arrive before this line, as the callback given to `createLinks` reads
  // this constant when it runs.
  const connections = createConnectionEvents(clock, links, values, hooksOf)
  const binding = createBinding(scanner, links)
  const { getEmptyDev, getResetDev, resetDeviceinfo, connecting, getConnectStatus, mergeBlueDevice2 } =
    records
  const { checkBluetooth, checkBluetoothEnable, checkSystemEnableLocation, error } = adapter

  // Connections are ended before the stored states are reset, and the listeners come last, so that
  // they start from clean records.
  async function onFirstOpening(): Promise<void> {
    await binding.stopDevices('all')
    resetDeviceinfo(true)
    connections._onConnectionChange()
    values._onValueChange()
  }

  return {
    typeDevices2,
    setDevicetype,
    ...identity,
    ...qrText,
    ...{ getEmptyDev, getResetDev, resetDeviceinfo, connecting, getConnectStatus, mergeBlueDevice2 },
    ...{ checkBluetooth, checkBluetoothEnable, checkSystemEnableLocation, error },
    ...scanner,
    ...links,
    ...values,
    ...connections,
    ...binding,
    ...handlers,
    ...createYaseeBinding(scanner, links),
    ...createScale(scanner),
    initBluetooth: () => adapter.openAdapter(onFirstOpening),
    splitstr: SEPARATOR,
  }
}
