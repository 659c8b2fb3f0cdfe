/** Recognises devices by what they advertise: their kind, and whether two records are the same device. */
import * as bike from '@/bluetooth/bike'
import * as bike2 from '@/bluetooth/bike2'
import { formatMAC, isName, serviceKind } from '@/bluetooth/ble/names'
import { empty } from '@/lib/utils'
import { state, type BlueDevice, type Loose } from '@/store'
import { isKind, KINDS, macTail, typeDevices2, type Kind } from './kinds'

export interface Signal {
  level?: number
  desp?: string
  dist?: string
}

const IDENTITY = ['deviceId', 'mac', 'mac1', 'name', 'id']
const BIKE_LABELS: Record<string, string | undefined> = { bike2: '磁控车', bike: '功率车', power: '功率计' }
const MAC_AT_END = ['vantor', 'bike', 'treadmill', 'yasee', 'weightscale']
/** For names without a hyphen, how many characters identify the model. */
const MODEL_LENGTH = 5

const SIGNALS: [least: number, level: number, desp: string, dist: string][] = [
  [-50, 5, '极强', '小于1'],
  [-60, 4, '很强', '1–3m'],
  [-70, 4, '强', '3–5m'],
  [-80, 3, '中等', '5–10m'],
  [-90, 2, '弱', '隔多墙/远距离(10–20m)'],
  [-100, 1, '极弱', '边缘区域，易断连'],
  [-Infinity, 0, '无信号', '超出覆盖范围'],
]

const bytesOf = ({ advertisDatas }: BlueDevice) => (advertisDatas ? advertisDatas.split(':') : [])
const macOf = (bytes: string[]) => formatMAC(bytes.join(':'))
const macAfterCompany = (bytes: string[]) => macOf(bytes.slice(2, 8).reverse())
const bikeFamily = (name: string) => bike.devtype(name) || (bike2.devtype(name) && 'bike2')

/** The name pattern of a kind. The analyser's is a regular expression, stored as text. */
function ruleOf(kind: Kind): string | RegExp | undefined {
  const rule = state.vuex_devicetype[kind]
  return kind === 'yasee' && rule ? new RegExp(rule, 'i') : rule
}

/** The device's kind by its name, and the name that matched. If several rules match, the last one counts. */
function kindByName(device: BlueDevice): { type: string; name: string } {
  let type = device.type ?? ''
  let name = device.name || device.localName || ''
  for (const kind of KINDS) {
    const rule = ruleOf(kind)
    const matched = [name, device.localName].find((candidate) => isName(candidate, rule))
    if (matched) [type, name] = [kind, matched]
  }
  return { type: type === 'treadmill' && bike2.devtype(name) ? 'bike' : type, name }
}

function kindByAddress(device: BlueDevice, name: string): string | undefined {
  const bytes = bytesOf(device)
  const company = bytes.slice(0, 2).join(':')
  if (bytes.length === 15 && bytes[0] === 'C0' && macOf(bytes.slice(-6))) return 'weightscale'
  const maker = bytes.length === 8 ? { 'B2:0D': 'vantor', 'F8:F8': 'ring' }[company] : undefined
  const advertised = (maker || company === 'AC:28') && macAfterCompany(bytes)
  const mac = bytes.length ? advertised : formatMAC(device.mac)
  if (!mac) return undefined
  const isNamedByMac = name.endsWith(`-${macTail(mac)}`)
  return (isNamedByMac && { E: 'bodyfat', Y: 'yasee' }[name[0]]) || maker
}

/** The device's kind, or with `label` its display name; '' if it isn't known. */
export function getDeviceType(device: BlueDevice, label = false): string {
  const { type: named, name } = kindByName(device)
  const hasHeartService = device.advertisServiceUUIDs?.some((uuid) => serviceKind(uuid) === 'heartrate')
  const type = kindByAddress(device, name) || named || (hasHeartService ? 'heartrate' : '')
  if (!label || !isKind(type)) return type
  return type === 'bike' ? (BIKE_LABELS[bikeFamily(name)] ?? type) : typeDevices2[type].name
}

function advertisedMac(device: BlueDevice): string | false {
  const bytes = bytesOf(device)
  if (MAC_AT_END.includes(device.type ?? '')) return macOf(bytes.slice(-6))
  if (device.type === 'ring') return macOf(bytes.slice(-6).reverse())
  return device.type === 'bodyfat' && macAfterCompany(bytes)
}

/** Returns a copy with the device's MAC address as `mac` and `mac1`. */
export function getMac(device: BlueDevice): BlueDevice {
  const result = { ...device }
  if (result.mac && !formatMAC(result.mac)) delete result.mac
  const fromId = formatMAC(device.deviceId)
  if (fromId) result.mac = result.mac1 = fromId
  if (!device.advertisDatas) return result
  if (result.mac && !device.advertisDatas.includes(result.mac)) result.mac = ''
  const advertised = advertisedMac(device)
  return advertised ? { ...result, mac: advertised } : result
}

/** The device's names. The system may have stored an outdated or shortened one, so the advertised name is preferred. */
function namesOf(device: BlueDevice): { name: string; localName: string } {
  let name = device.name || device.localName || ''
  const localName = device.localName || name
  const model = name.slice(0, name.includes('-') ? name.indexOf('-') : MODEL_LENGTH)
  if (localName.startsWith(model)) name = localName
  return { name, localName: name.startsWith(localName) ? name : localName }
}

/** The complete record of a device, with names, kind and address; {} if it has no name or isn't of a known kind. */
export function getDeviceitem(device: BlueDevice): BlueDevice {
  const names = namesOf(device)
  const type = names.name && getDeviceType({ ...device, ...names })
  if (!type) return {}
  const item: BlueDevice = { ...device, ...names, type }
  const family = type === 'power' ? type : type === 'bike' && bikeFamily(names.name)
  if (family) item.biketype = family
  if (type === 'vantor') item.uuid = device.advertisServiceUUIDs?.find((id) => /^00002d/i.test(id)) ?? ''
  if (typeof device.RSSI === 'number') item.rssi = device.RSSI
  return getMac(item)
}

function valuesOf(record: BlueDevice, keys: string[]): string[] {
  return keys.map((key) => String(Reflect.get(record, key) || '')).filter(Boolean)
}

/** Whether a device has one of these ids, addresses or names, given as a list or joined by "|". */
export function getIndex2(record: BlueDevice, keys: string | string[]): boolean {
  const text = [keys].flat().join('|')
  const wanted = text.toLowerCase().split('|')
  return valuesOf(record, IDENTITY).some((value) => value === text || wanted.includes(value.toLowerCase()))
}

/** Whether two records are the same device, comparing these fields. */
export function getIndex(a: BlueDevice, b: BlueDevice, keys: string | string[] = IDENTITY): boolean {
  if (a.mac && b.mac && a.mac !== b.mac) return false
  const names = keys.length ? String(keys).split(',') : ['deviceId', 'mac']
  return getIndex2(a, valuesOf(b, [...names, 'mac1']))
}

export function getRSSI(rssi?: Loose): Signal {
  const row = empty(rssi) ? undefined : SIGNALS.find(([least]) => Number(rssi) >= least)
  return row ? { level: row[1], desp: row[2], dist: row[3] } : {}
}
