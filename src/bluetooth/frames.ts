/** Shared by all codecs. */

import { decodeBefore, hex2decArr } from './ble/bytes'
import { isName } from './ble/names'
import { lower } from './ble/utils'

/** How to recognise a kind of device. Ids only contain their first eight digits. */
export interface DeviceConfig<Name = string> {
  name: Name
  service: string
  notify: string
  write: string
}

/** A message without the start and end marks of the protocol. */
export interface BadFrame {
  hex: string
  errMsg: '不是合法数据'
}

/** A byte, as one or two hexadecimal digits or as a number. */
export type Byte = string | number

export const badFrame = (hex: string): BadFrame => ({ hex, errMsg: '不是合法数据' })

/** Whether a device is of this kind, by its advertised name or service id. */
export function isKind(name: string, config: DeviceConfig<string | RegExp>): boolean {
  return isName(name, config.name) || lower(name) === config.service
}

/** The bytes of a received text; false if it isn't valid hexadecimal. */
export function frameBytes(hexStr: string, splitstr: string): number[] | false {
  const bytes = hex2decArr((decodeBefore(hexStr, splitstr) || []).join(''))
  return bytes.length > 0 && bytes
}

/** Converts bytes to hexadecimal text in upper case, with two digits each. */
export function toHex(bytes: number[], separator = ''): string {
  return bytes.map((byte) => byte.toString(16).toUpperCase().padStart(2, '0')).join(separator)
}

/** Reads an unsigned number, highest byte first. */
export function bigEndian(bytes: number[], at: number, width = 2): number {
  return bytes.slice(at, at + width).reduce((value, byte) => value * 256 + byte, 0)
}

/** Reads an unsigned number of two bytes, lowest byte first. */
export function littleEndian(bytes: number[], at: number): number {
  return bytes[at] + bytes[at + 1] * 256
}

/** Limits a whole number. For anything that isn't a number, the result is `least`. */
export function clamp(value: number | string, least: number, most: number): number {
  return Math.min(Math.max(Math.trunc(Number(value)) || least, least), most)
}

function byteValue(item: unknown, index: number): number {
  const invalid = (problem: string) => new Error(`第${index + 1}个字节${String(item)}${problem}`)
  if (typeof item === 'string') {
    if (!/^[0-9a-f]{1,2}$/i.test(item.trim())) throw invalid('不是合法的十六进制字符串')
    return parseInt(item, 16)
  }
  if (typeof item !== 'number') throw invalid('类型不合法（仅支持字符串/数字）')
  if (!Number.isInteger(item) || item < 0 || item > 255) throw invalid('不是合法的字节值（0-255整数）')
  return item
}

/** Converts a list to bytes. Throws if it is empty or contains anything else. */
export function byteValues(bytes: unknown): number[] {
  if (!Array.isArray(bytes) || !bytes.length) throw new Error('入参必须是非空的字节数组')
  return bytes.map(byteValue)
}

export function sumOf(bytes: Byte[]): number {
  return byteValues(bytes).reduce((sum, byte) => sum + byte)
}

/** Removes undefined fields, so that merging the record doesn't overwrite anything with them. */
export function defined<T extends object>(record: T): T {
  for (const key in record) if (record[key] === undefined) delete record[key]
  return record
}
