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
  /** Collect reports for so many ms; 0 reports each at once. */
  interval?: number
}

export interface NamedDevice {
  deviceId: string
  name: string
}

/** A browser's chooser tells only the id and the name. */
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
  /** Known to have no characteristics, as the Generic Attribute service of many devices. */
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

/** Android's permission names, by the answer that each got. */
export interface PermissionAnswers {
  granted: string[]
  deniedPresent: string[]
  deniedAlways: string[]
}
