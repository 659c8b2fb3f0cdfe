/** The Bluetooth library for the journeys, which call it in the page without any screen. */

import * as ble from '@/bluetooth/ble'
import * as heartrate from '@/bluetooth/heartrate'
import io from '@/bluetooth/io'
import * as treadmill from '@/bluetooth/treadmill'

const seen = { found: [] as ble.ScannedDevice[], links: [] as boolean[], values: [] as string[] }

ble.onConnectChange((report) => report && seen.links.push(report.connected))
ble.onValueChange((report) => report && seen.values.push(ble.ab2hex(report.value, '-')), 0)

const library = { ble, heartrate, treadmill, io, seen }

declare global {
  var lab: typeof library
}

globalThis.lab = library
