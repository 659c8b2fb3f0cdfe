/** Keeps track of the bound device of each kind, and connects or disconnects several devices at once. */
import { state, type BlueDevice } from '@/store'
import { getDeviceType, getIndex } from './identity'
import { isKind, KINDS } from './kinds'
import type { Links } from './links'
import { CONNECTED, findKnown, getConnectStatus, getEmptyDev, setSlot, slotOf } from './records'
import type { Scanner } from './scanner'

/** Whether a device still has to be connected. Scales never are. */
function awaitsConnection({ type }: BlueDevice): boolean {
  return isKind(type) && type !== 'weightscale' && slotOf(type).connected !== CONNECTED
}

function isInSlot(device: BlueDevice): boolean {
  return KINDS.map(slotOf).some((slot) => getIndex(findKnown(slot) ?? slot, device))
}

function selection(selector: string): (device: BlueDevice) => boolean {
  const words = (selector || 'all').toLowerCase().split(',')
  if (words.includes('nobind')) return (device) => !isInSlot(device)
  if (words.includes('bind')) return isInSlot
  if (words.includes('all')) return () => true
  return (device) => words.filter(isKind).some((kind) => kind === getDeviceType(device))
}

/** Devices that are connecting or have lost the connection. The system doesn't list them. */
function awaitedDevices(links: Links): BlueDevice[] {
  return [...Object.keys(state.vuex_connectDevices), ...links.wantedIds()]
    .filter((deviceId) => getConnectStatus(deviceId) !== CONNECTED)
    .map((deviceId) => findKnown({ deviceId }) ?? { deviceId })
}

export function createBinding(scanner: Scanner, links: Links) {
  /** Binds a device. Returns false if its kind can't be bound. */
  function bind(given: BlueDevice): boolean {
    const device = findKnown(given) ?? given
    if (!isKind(device.type)) return false
    const former = slotOf(device.type)
    const isSame = getIndex(former, device)
    if (!isSame && former.connected === CONNECTED) void links.stop(former.deviceId)
    // Stop reconnecting to the previous device, which would bind it again. A browser may also have given this one a new
    // id.
    else if (former.connected !== CONNECTED && former.deviceId !== device.deviceId) links.clearConnect(former)
    const autoable = isSame && former.autoable ? { autoable: former.autoable } : {}
    setSlot(device.type, { ...getEmptyDev(device.type), ...device, ...autoable })
    return true
  }

  function unbind(given: BlueDevice): boolean {
    const { type, connected } = findKnown(given) ?? given
    if (!isKind(type)) return false
    if (connected === CONNECTED) void links.stop(slotOf(type).deviceId)
    else links.clearConnect(slotOf(type))
    setSlot(type, getEmptyDev(type))
    return true
  }

  /** Connects the devices, and keeps trying. Resolves when the attempts for all of them have ended. */
  function autoConnect(devices: BlueDevice[]): Promise<true> {
    let pending = devices.filter(awaitsConnection)
    const unknown = pending.filter((device) => !findKnown(device)?.deviceId)
    return new Promise((resolve) => {
      const finish = (...done: BlueDevice[]) => {
        pending = pending.filter((other) => !done.some((device) => getIndex(other, device)))
        if (!pending.length) void links.stop().then(() => resolve(true))
      }
      const attempt = (device: BlueDevice, deviceId?: string) =>
        void Promise.allSettled([links.connect(deviceId, true)]).then(() => finish(device))
      const onFound = (found: BlueDevice) => {
        const device = unknown.find((wanted) => pending.includes(wanted) && getIndex(wanted, found))
        if (device) attempt(device, device.deviceId || found.deviceId)
      }

      if (!pending.length) return finish()
      for (const device of pending)
        if (!unknown.includes(device)) attempt(device, findKnown(device)?.deviceId)
      if (unknown.length) scanner.start({}, onFound).catch(() => finish(...unknown))
    })
  }

  /** Disconnects devices: "all", the bound ones ("bind"), the others ("nobind"), or certain kinds as a comma list. */
  async function stopDevices(selector = 'all') {
    const isSelected = selection(selector)
    awaitedDevices(links).filter(isSelected).forEach(links.clearConnect)
    const connected = await links.getConnectAll().catch(() => [])
    return Promise.allSettled(connected.filter(isSelected).map(links.disconnect))
  }

  return { bind, unbind, autoConnect, stopDevices }
}
