import { sleep } from '@/lib/time/small'
import {
  bluetooth,
  type BleSuccess,
  type CharacteristicAddress,
  type CharacteristicValue,
} from '@/runtime/bluetooth'
import { clock } from '@/runtime/clock'
import { adapterReady } from './adapter'
import { claim, type Listener } from './listeners'

export interface ValueReport extends CharacteristicValue {
  valuetime: number
}

interface Subscription extends CharacteristicAddress {
  notifytime: number
}

const RESUBSCRIBE_DELAY = 500
const WRITE_PATIENCE = 1000

let notifyArr: Subscription[] = []
/** When the last value of each characteristic was reported. */
const bleValueChange = new Map<string, number>()

const keyOf = ({ deviceId, serviceId, characteristicId }: CharacteristicAddress) =>
  `${deviceId}|${serviceId}|${characteristicId}`

export function requireIds<Ids extends Partial<CharacteristicAddress>>(ids: Ids): Ids {
  for (const [name, id] of Object.entries(ids)) if (!id) throw `${name} is null`
  return ids
}

async function prepare(address: CharacteristicAddress): Promise<CharacteristicAddress> {
  requireIds(address)
  await adapterReady()
  return address
}

/** Subscribes to a characteristic. An earlier subscription is ended first, even if the connection was lost. */
export async function notify(
  deviceId: string,
  serviceId: string,
  characteristicId: string,
): Promise<BleSuccess> {
  const address = await prepare({ deviceId, serviceId, characteristicId })
  if (notifyArr.some((known) => keyOf(known) === keyOf(address))) {
    await notifyCancel(deviceId, serviceId, characteristicId).catch(() => undefined)
    await sleep(RESUBSCRIBE_DELAY)
  }
  const result = await bluetooth.setNotify(address, true)
  notifyArr.push({ ...address, notifytime: clock.now() })
  return result
}

/** Ends a subscription. Ids can be left out if the others identify it. */
export async function notifyCancel(
  deviceId: string,
  serviceId = '',
  characteristicId = '',
): Promise<BleSuccess> {
  const own = notifyArr.filter((known) => known.deviceId === deviceId)
  const fits = (known: Subscription) =>
    (!serviceId || known.serviceId === serviceId) &&
    (!characteristicId || known.characteristicId === characteristicId)
  const candidates = own.length > 1 ? own.filter(fits) : own
  const only = candidates.length === 1 ? candidates[0] : { serviceId, characteristicId }
  const address = requireIds({
    deviceId,
    serviceId: serviceId || only.serviceId,
    characteristicId: characteristicId || only.characteristicId,
  })
  try {
    return await bluetooth.setNotify(address, false)
  } finally {
    if (candidates.length) notifyArr = notifyArr.filter((known) => keyOf(known) !== keyOf(address))
  }
}

export async function cancelSubscriptions(deviceId: string): Promise<void> {
  const own = notifyArr.filter((known) => known.deviceId === deviceId)
  await Promise.allSettled(
    own.map((known) => notifyCancel(deviceId, known.serviceId, known.characteristicId)),
  )
}

/** Writes a value. Some devices never acknowledge that, so it resolves after a second in any case. */
export async function write(
  deviceId: string,
  serviceId: string,
  characteristicId: string,
  value: ArrayBuffer,
): Promise<BleSuccess | undefined> {
  const address = await prepare({ deviceId, serviceId, characteristicId })
  return new Promise((resolve, reject) => {
    const timer = clock.setTimeout(() => resolve(undefined), WRITE_PATIENCE)
    bluetooth
      .write(address, value)
      .then(resolve, reject)
      .finally(() => clock.clearTimeout(timer))
  })
}

/** Reads a value, which is reported to `onValueChange`. */
export async function read(
  deviceId: string,
  serviceId: string,
  characteristicId: string,
): Promise<BleSuccess> {
  return bluetooth.read(await prepare({ deviceId, serviceId, characteristicId }))
}

/**
 * Reports received values. If two for the same characteristic are less than `minduration` ms apart, the second is
 * ignored.
 */
export function onValueChange(callback: Listener<ValueReport>, minduration = 10): void {
  if (!claim('value', callback)) return
  bluetooth.onValue((report) => {
    if (!report.deviceId || !report.serviceId || !report.characteristicId) return
    const valuetime = clock.now()
    const elapsed = valuetime - (bleValueChange.get(keyOf(report)) ?? -Infinity)
    // If the clock was set back, values must still be reported.
    if (elapsed >= 0 && elapsed < minduration) return
    bleValueChange.set(keyOf(report), valuetime)
    callback({ ...report, valuetime })
  })
}
