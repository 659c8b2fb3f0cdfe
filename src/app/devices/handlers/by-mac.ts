import { formatMAC } from '@/bluetooth/ble/names'
import type { BlueDevice } from '@/store'
import type { Kind } from '../kinds'
import { getEmptyDev, setSlot, slotOf } from '../records'

/** Binds a device by its MAC address, or removes the binding if that isn't valid. Returns whether a device is bound. */
export function bindByMac(kind: Kind, device?: BlueDevice): boolean {
  const mac = formatMAC(device?.mac)
  const bound = mac && (slotOf(kind).mac === mac ? slotOf(kind) : { ...device, mac })
  setSlot(kind, { ...getEmptyDev(kind), ...bound })
  return Boolean(mac)
}
