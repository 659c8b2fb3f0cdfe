import { Central } from './bluetooth/central'
import { permissions } from './permissions'
import { shell } from './shell'

export type * from './bluetooth/types'
export { BLE_CODE } from './bluetooth/failures'

/** Bluetooth LE. Every failure is a record `{ code, errMsg }` with one of the codes of `BLE_CODE`. */
export const bluetooth = new Central(async () =>
  shell.isNative
    ? (await import('./bluetooth/native')).nativeDriver
    : (await import('./bluetooth/browser')).browserDriver,
)

bluetooth.onAdapterChange(({ available }) => permissions.noteSwitch('bluetooth', available))
