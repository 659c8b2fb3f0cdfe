export interface BleFailure {
  code: number
  errMsg: string
}

export interface BleSuccess {
  errMsg: string
}

export interface AdapterState {
  available: boolean
  discovering: boolean
}

export interface DiscoveryOptions {
  /** Only devices that advertise one of these services. */
  services?: string[]
  /** Report every advertisement, not only a device's first. */
  allowDuplicatesKey?: boolean
  /** Collect results for this time, in ms; 0 reports each one immediately. */
  interval?: number
}

export interface NamedDevice {
  deviceId: string
  name: string
}

/** A device found by a scan. From a browser's chooser, only the id and the name are known. */
export interface FoundDevice extends NamedDevice {
  localName: string
  /** dBm */
  RSSI?: number
  /** Manufacturer data, beginning with the company id, low byte first. */
  advertisData?: ArrayBuffer
  advertisServiceUUIDs: string[]
  serviceData: Record<string, ArrayBuffer>
}

export interface ConnectionState {
  deviceId: string
  connected: boolean
}

export interface ListedService {
  uuid: string
  /** Set if the service has no characteristics, such as the Generic Attribute service of many devices. */
  isEmpty?: boolean
}

export interface Characteristic {
  uuid: string
  /** `write` covers writes with and without response. */
  properties: { read: boolean; write: boolean; notify: boolean; indicate: boolean }
}

/** UUIDs are accepted in either case and always reported in upper case. */
export interface CharacteristicAddress {
  deviceId: string
  serviceId: string
  characteristicId: string
}

export interface CharacteristicValue extends CharacteristicAddress {
  value: ArrayBuffer
}

/** Android's permission names, grouped by the user's answer. */
export interface PermissionAnswers {
  granted: string[]
  deniedPresent: string[]
  deniedAlways: string[]
}
