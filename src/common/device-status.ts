/** How a Bluetooth device's connection is shown, by the status that `$app.getConnectStatus` gives. */
import type { BlueDevice } from '@/store'

const TEXTS: Record<number, string> = { 0: '未连接', 1: '连接中...', 2: '已连接', [-1]: '连接中断' }
const MARKS: Record<number, string> = { 0: '', 1: 'connecting', 2: 'connected', [-1]: 'dropped' }

export const statusText = (status: number): string => TEXTS[status]

export const statusMark = (status: number): string => MARKS[status]

export const hasAddress = ({ mac, deviceId }: BlueDevice): boolean => Boolean(mac || deviceId)

export const isConnected = ({ connected }: BlueDevice): boolean => connected === 2 || connected === true
