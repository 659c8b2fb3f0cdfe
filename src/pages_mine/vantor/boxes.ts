/** The kinds of device on the device page, and the texts for them. */
import { getRSSI } from '@/app/devices/identity'
import { merged } from '@/app/devices/records'
import type { BlueDevice } from '@/store'

export type BoxKind = 'vantor' | 'heartrate' | 'bike' | 'treadmill' | 'yasee'

interface Box {
  label: string
  image: string
  /** The toast if a device of another kind was scanned or chosen. */
  wrongKind: string
  hasGauge?: boolean
  isShown?: boolean
}

export const BOXES: Record<BoxKind, Box> = {
  vantor: { label: '口罩', image: '/static/images/vantor.png', wrongKind: '不是Vantor口罩', hasGauge: true },
  heartrate: {
    label: '心率',
    image: '/static/images/heart.png',
    wrongKind: '不是心率带',
    hasGauge: true,
    isShown: true,
  },
  bike: { label: '自行车', image: '/static/images/bike.png', wrongKind: '不是磁控车' },
  treadmill: { label: '跑步机', image: '/static/images/treadmill.png', wrongKind: '不是跑步机' },
  yasee: { label: '检测仪', image: '/static/yasee/devices/D6.png', wrongKind: '不是检测仪', hasGauge: true },
}

/** Kinds that can't be used at the same time, as nobody rides and runs at once. */
export const deviceConflict: Partial<Record<BoxKind, { rival: BoxKind; text: string }>> = {
  bike: { rival: 'treadmill', text: '先要断开跑步机' },
  treadmill: { rival: 'bike', text: '先要断开磁控车' },
}

export const isBoxKind = (type: string): type is BoxKind => Object.hasOwn(BOXES, type)

export const getTypename = (kind: BoxKind): string => BOXES[kind].label

/** The kinds to show. The opener can hide some with a comma list, but not add any. */
export function shownKinds(deviceConfig = ''): BoxKind[] {
  const isListed = (kind: BoxKind) => !deviceConfig || deviceConfig.split(',').includes(kind)
  return Object.keys(BOXES)
    .filter(isBoxKind)
    .filter((kind) => BOXES[kind].isShown && isListed(kind))
}

const strength = ({ rssi, RSSI }: BlueDevice): number => Number(rssi || RSSI) || -Number.MAX_SAFE_INTEGER

/**
 * Adds a device that was just found, or updates it. Rows never change places, or a tap could hit the wrong device: a
 * new one is sorted by signal strength while the list `isForming`, and later added at the end.
 */
export function withFound(list: BlueDevice[], device: BlueDevice, isForming: boolean): BlueDevice[] {
  const all = merged(list, device)
  const place = isForming ? list.findIndex((other) => strength(other) < strength(device)) : -1
  if (all.length === list.length || place < 0) return all
  return [...list.slice(0, place), device, ...list.slice(place)]
}

/** The devices of one kind among those found. */
export function getBlueDeviceList(found: BlueDevice[], kind: string): BlueDevice[] {
  return found.filter(({ type }) => type === kind || (kind === 'bike' && type === 'power'))
}

export function signalOf({ rssi, RSSI }: BlueDevice): { desp: string; color: string } {
  const { level, desp = '' } = getRSSI(rssi || RSSI)
  if (level === undefined) return { desp, color: 'transparent' }
  return { desp, color: level > 3 ? '#74b72e' : level === 3 ? '#ff8c00' : '#ff4422' }
}

/** The text for a failed connection; undefined if there is none. */
export function failureText(reason: unknown, kindName: string): string | undefined {
  if (typeof reason !== 'string') return undefined
  // The search for this device has ended without finding it.
  if (reason === '取消蓝牙搜索') return `【${kindName}】没有找到设备，请打开电源后重试`
  if (reason === '连接超时') return `【${kindName}】连接超时(电源未打开或未断开连接)`
  return reason === '用户拒绝了蓝牙权限' ? `【${kindName}】无设备或设备已连接` : reason
}
