/*
 * Keeps the Chinese and English texts of Bluetooth error codes, builds error objects and tests
 * caught errors for a code. Lookup and test both pass the code through the same conversion, so
 * "10001" and 10001 name the same one. Failures are plain objects or strings here, so `unknown`
 * values are accepted and anything unrecognised gives false.
 */
import { isRecord } from '@/lib/utils'

export interface BleError {
  code: number | string
  errMsg: string
}

const TEXTS: Record<string, [cn: string, en: string]> = {
  0: ['正常', 'ok'],
  '-1': ['已连接', 'already connect'],
  112: ['隐私政策中未授权蓝牙', 'fail api scope is not declared in the privacy agreement'],
  500: ['取消蓝牙搜索', 'cancel discovery'],
  10000: ['系统不支持蓝牙或蓝牙未初始化', 'not support or bluetooth is not init'],
  10001: ['蓝牙未开启，请前往设置开启', 'not available'],
  10002: ['用户拒绝了蓝牙权限', 'no device'],
  10003: ['连接失败', 'connection fail'],
  10004: ['没有找到指定服务', 'no service'],
  10005: ['没有找到指定特征值', 'no characteristic'],
  10006: ['当前连接已断开', 'no connection'],
  10007: ['当前特征值不支持此操作', 'property not support'],
  10008: ['其余所有系统上报的异常', 'system error'],
  10009: ['系统版本低于4.3,不支持 BLE', 'system not support'],
  10010: ['已连接', 'already connect'],
  10011: ['配对设备需要配对码', 'need pin'],
  10012: ['连接超时', 'operate time out'],
  10013: ['deviceId为空或者是格式不正确', 'invalid_data'],
  10015: ['蓝牙未开启，请前往设置开启', 'stopBluetoothDevicesDiscovery:fail'],
  10016: ['定位开关未开启', 'startBluetoothDevicesDiscovery:fail Location services are turned off'],
  20000: ['应用未授权定位权限', 'startBluetoothDevicesDiscovery:fail Location is not permission'],
  30000: ['正在请求开启蓝牙，请开启后重试', 'request to turn on bluetooth'],
}

/** The error code as a number; NaN for anything else. */
function codeNumber(code: unknown): number {
  // A blank string must not reach `Number`, which would turn it into 0, the code for "ok".
  if (typeof code === 'string' && code.trim()) return Number(code)
  return typeof code === 'number' ? code : NaN
}

export function setError(code: number, errMsg?: string): BleError
export function setError(code: number | string, errMsg?: string): Partial<BleError>
export function setError(code: number | string, errMsg = ''): Partial<BleError> {
  // Only an empty string gives an empty object; code 0 is kept.
  return code === '' ? {} : { code, errMsg }
}

/** The message for an error or error code; false if it isn't known. */
export function error(err: unknown, lang = 'cn'): string | false {
  // `errno` counts only if `code` is null or undefined, so a `code` of 0 still wins.
  const code = isRecord(err) ? (err.code ?? err.errno) : err
  return TEXTS[codeNumber(code)]?.[lang === 'en' ? 1 : 0] ?? false
}

/** Whether an error has this code, or this text in its message. */
export function getError(code: number | string | null | undefined, err: unknown): boolean {
  if (code === '' || code == null || !isRecord(err)) return false
  const number = codeNumber(code)
  if (Number.isNaN(number)) return String(err.errMsg || err.msg || '').includes(String(code))
  // The error's own fields aren't converted: "10001" matches `errCode: 10001`, but 10001 doesn't
  // match `code: '10001'`.
  return [err.code, err.errno, err.errCode].includes(number)
}
