import type { BleFailure } from './types'

export const BLE_CODE = {
  cancelled: 500,
  unsupported: 10000,
  switchedOff: 10001,
  denied: 10002,
  connectFailed: 10003,
  noService: 10004,
  noCharacteristic: 10005,
  notConnected: 10006,
  notPermitted: 10007,
  system: 10008,
  alreadyConnected: 10010,
  needsPairing: 10011,
  timeout: 10012,
  badDeviceId: 10013,
  locationOff: 10016,
} as const

/** Error codes by message, as the plugin and the browser distinguish their errors in no other way. */
const MESSAGES: [RegExp, number][] = [
  [/permission denied/i, BLE_CODE.denied],
  [/BLE (is not (supported|available)|unsupported)|not initialized/i, BLE_CODE.unsupported],
  [/powered off|adapter not available/i, BLE_CODE.switchedOff],
  [/pairing|authentication/i, BLE_CODE.needsPairing],
  [/user cancelled/i, BLE_CODE.cancelled],
  [/timeout/i, BLE_CODE.timeout],
  [/invalid deviceId/i, BLE_CODE.badDeviceId],
  [/not connected|server is disconnected/i, BLE_CODE.notConnected],
  [/characteristic not found/i, BLE_CODE.noCharacteristic],
  [/operation not permitted/i, BLE_CODE.notPermitted],
]

export function failure(code: number, errMsg: string): BleFailure {
  return { code, errMsg }
}

function isFailure(error: unknown): error is BleFailure {
  return typeof error === 'object' && error !== null && 'code' in error && 'errMsg' in error
}

/** Converts any error into a record with a code. `fallback` is used if the message isn't known. */
export function toFailure(error: unknown, fallback: number = BLE_CODE.system): BleFailure {
  if (isFailure(error)) return error
  const message = error instanceof Error ? error.message : String(error)
  return failure(MESSAGES.find(([pattern]) => pattern.test(message))?.[1] ?? fallback, message)
}
