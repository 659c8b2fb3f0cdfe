import type { BleClientInterface, ScanResult } from '@capacitor-community/bluetooth-le'
import type { FoundDevice, PermissionAnswers } from './types'

export type Gatt = Pick<
  BleClientInterface,
  | 'connect'
  | 'disconnect'
  | 'getDevices'
  | 'getConnectedDevices'
  | 'getServices'
  | 'read'
  | 'readRssi'
  | 'write'
  | 'writeWithoutResponse'
  | 'startNotifications'
  | 'stopNotifications'
>

interface ScanRequest {
  services: string[]
  /** A browser grants access only to the services that were named to its chooser. */
  optionalServices: string[]
  allowDuplicates: boolean
}

/** What differs between a phone and a browser. */
export interface Driver {
  gatt: Gatt
  /** Whether reading a subscribed characteristic also triggers its notification. */
  echoesReads: boolean
  /** May ask the user for the permission. Succeeds even if Bluetooth is off. */
  initialize(onSwitch: (isOn: boolean) => void): Promise<void>
  isOn(): Promise<boolean>
  startScan(request: ScanRequest, onResult: (result: ScanResult) => void): Promise<void>
  stopScan(): Promise<void>
  android?: {
    requestPermissions(names: string[]): Promise<PermissionAnswers>
    requestEnable(): Promise<void>
    isLocationOn(): Promise<boolean>
  }
}

/** Copies the bytes of a view, which may cover only a part of its buffer. */
export function bytesOf(view: DataView): Uint8Array<ArrayBuffer> {
  return new Uint8Array(view.buffer, view.byteOffset, view.byteLength).slice()
}

export function toFoundDevice(result: ScanResult): FoundDevice {
  const { device, localName = '', manufacturerData = {}, serviceData = {}, uuids = [] } = result
  // Put the company id back in front, where the plugin has removed it: the kind of device is recognised by it.
  const advertised = Object.entries(manufacturerData).flatMap(([company, data]) => [
    Number(company) & 0xff,
    Number(company) >> 8,
    ...bytesOf(data),
  ])
  return {
    deviceId: device.deviceId,
    name: device.name || localName,
    localName,
    RSSI: result.rssi,
    advertisData: advertised.length ? Uint8Array.from(advertised).buffer : undefined,
    advertisServiceUUIDs: uuids.map((uuid) => uuid.toUpperCase()),
    serviceData: Object.fromEntries(
      Object.entries(serviceData).map(([uuid, data]) => [uuid.toUpperCase(), bytesOf(data).buffer]),
    ),
  }
}
