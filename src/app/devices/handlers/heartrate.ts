/** The heart-rate strap. It takes no commands, and sends its measurements by itself. */
import { decode } from '@/bluetooth/heartrate'
import { events } from '@/runtime/events'
import { isBound, slotOf, updateSlot } from '../records'
import { BoundLink, SEPARATOR, type Target, type ValueEvent } from './link'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-heartrate-change': [beatsPerMinute: number]
  }
}

export function getHeartrateinfo(): Target | string {
  const fitem = slotOf('heartrate')
  if (!fitem.deviceId) return '未选择心率带'
  if (!fitem.services?.length) return '未找到心率带服务'
  const sitem = fitem.services.find(({ type }) => type === 'heartrate')
  // This text also covers a device that has services but none for the heart rate.
  if (!sitem?.uuid || !sitem.characteristics?.length) return '心率带主服务无特征值'
  const notifyitem = sitem.characteristics.find(({ properties }) => properties.notify)
  return notifyitem ? { fitem, sitem, notifyitem } : '心率带未找到订阅特征'
}

const link = new BoundLink('bluetooth-heartrate-error', getHeartrateinfo, '未连接心率带')

/**
 * True means that the subscription was requested, not that it succeeded. Without a connected strap
 * it is false, and the error event is sent.
 */
export const _connectHeartrate = (): boolean => link.subscribe()

export const _disconnectHeartrate = (): boolean => link.unsubscribe()

export function _listenHearateData({ hex }: ValueEvent): void {
  // A value that can't be decoded leaves this undefined and is dropped.
  const heartrate = (decode(hex, SEPARATOR) || [])[1]
  if (heartrate === undefined) return
  // The slot is updated only if a strap is bound, while the event is sent for every decoded rate.
  if (isBound('heartrate')) updateSlot('heartrate', { heartrate, cmdflag: '00' })
  events.emit('bluetooth-heartrate-change', heartrate)
}
