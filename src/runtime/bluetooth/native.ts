/*
 * Builds the Bluetooth driver on the plugin's client, adding Android's own requests only on that
 * platform. Loading it already switches off the client's queue.
 */
import { BleClient } from '@capacitor-community/bluetooth-le'
import { shell } from '../shell'
import type { Driver } from './driver'
import { initialize, requestAndroidPermissions } from './native-access'

// Requests are queued per device instead, so that a slow connection doesn't hold up the others.
BleClient.disableQueue()

const android: Driver['android'] = {
  requestPermissions: requestAndroidPermissions,
  requestEnable: () => BleClient.requestEnable(),
  isLocationOn: () => BleClient.isLocationEnabled(),
}

export const nativeDriver: Driver = {
  gatt: BleClient,
  echoesReads: shell.platform === 'ios',
  // Shares its initialisation with the permission check, so neither repeats the other's, and
  // listens for the switch only once that has succeeded.
  async initialize(onSwitch) {
    await initialize()
    await BleClient.startEnabledNotifications(onSwitch)
  },
  isOn: () => BleClient.isEnabled(),
  startScan: (request, onResult) => BleClient.requestLEScan(request, onResult),
  stopScan: () => BleClient.stopLEScan(),
  android: shell.platform === 'android' ? android : undefined,
}
