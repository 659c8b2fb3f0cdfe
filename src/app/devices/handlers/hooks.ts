/*
 * Maps a device record to the handler functions for its kind. The functions of all handlers come
 * in as one object, and the returned lookup picks by `type`, for bikes also by `biketype`. The
 * connection events call `connect` once a new connection has settled; handlers whose values are
 * dispatched here also have a `listen`.
 */
import type { BlueDevice } from '@/store'
import type { createBike2 } from './bike2'
import type * as heartrate from './heartrate'
import type { ValueEvent } from './link'
import type { powerBike } from './power-bike'
import type { createTreadmill } from './treadmill'
import type { createVantor } from './vantor'
import type { createYasee } from './yasee'

/** Functions that the manager calls when a device connects or disconnects, and for each value that it sends. */
interface Hooks {
  connect(): unknown
  disconnect(): unknown
  listen?(event: ValueEvent): void
}

export type HooksOf = (device: BlueDevice) => Hooks | undefined

type Handlers = typeof heartrate &
  typeof powerBike &
  ReturnType<typeof createVantor> &
  ReturnType<typeof createTreadmill> &
  ReturnType<typeof createBike2> &
  ReturnType<typeof createYasee>

const hooks = (connect: Hooks['connect'], teardowns: (() => unknown)[], listen?: Hooks['listen']): Hooks => ({
  connect,
  // The teardowns run in the listed order, and one that throws would keep the later ones from
  // running.
  disconnect: () => teardowns.forEach((teardown) => teardown()),
  listen,
})

export function hookTable(all: Handlers): HooksOf {
  const byKind = new Map([
    ['vantor', hooks(all._connectVantor, [all._disconnectVantor], all._listenVantorData)],
    // Heart rates are identified by their Bluetooth service, whatever kind of device sends them.
    ['heartrate', hooks(all._connectHeartrate, [all._disconnectHeartrate])],
    ['bike/bike2', hooks(all._connectBike2, [all._disconnectBike2], all._listenBike2Data)],
    ['bike/bike', hooks(all._connectBike, [all._disconnectBike, all._disconnectBike2], all._listenBikeData)],
    [
      'bike/power',
      hooks(all._connectApower, [all._disconnectApower, all._disconnectBike2], all._listenApowerData),
    ],
    ['bike/', hooks(() => undefined, [all._disconnectBike2])],
    ['power', hooks(all._connectApower, [all._disconnectApower], all._listenApowerData)],
    ['treadmill', hooks(all._connectTreadmill, [all._disconnectTreadmill], all._listenTreadmillData)],
    ['yasee', hooks(all._connectYasee, [all._disconnectYasee], all._listenYaseeData)],
  ])
  // A bike whose `biketype` is missing gets the entry "bike/", which starts nothing but still
  // empties the stored bike2 ride when torn down. A type or `biketype` without an entry gives
  // undefined, so callers must allow for that.
  return ({ type = '', biketype = '' }) => byKind.get(type === 'bike' ? `bike/${biketype}` : type)
}
