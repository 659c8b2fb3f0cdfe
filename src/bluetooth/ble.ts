/** The Bluetooth LE library. Codecs only import the parts that don't access the adapter. */

export { accAdd, accDiv, accMul, accSub, accSum } from '@/lib/decimal'
export { sleep } from '@/lib/time/small'
export { close, onAdapterChange, open, status, type AdapterReport } from './ble/adapter'
export {
  isLocationServiceEnabled,
  openSystemSetting,
  requestBleRuntimePermission,
  requestBleSearchPermission,
} from './ble/access'
export * from './ble/bytes'
export * from './ble/errors'
export { connect, disconnect, disconnectAll, onConnectChange, type ConnectionReport } from './ble/links'
export * from './ble/names'
export { connectedDevices, devices, start, stop, type ScannedDevice, type ScanOptions } from './ble/scan'
export * from './ble/services'
export * from './ble/utils'
export { notify, notifyCancel, onValueChange, read, write, type ValueReport } from './ble/values'
