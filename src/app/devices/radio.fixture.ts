/*
 * Simulates the Bluetooth driver and starts a device manager on top of it. The driver and the
 * returned `air` share their state: tests change `air` to move devices, switch the radio or send
 * values, and the driver's methods read it or put the manager's callbacks into it. Calls settle
 * without using up time, so only the manager's own timers need `wait`. `startManager` must load
 * the modules after the reset and the mock, so that the manager, the store and the events belong
 * together.
 */
import type { BleService, ScanResult } from '@capacitor-community/bluetooth-le'
import { onTestFinished, vi } from 'vitest'
import type { Driver } from '@/runtime/bluetooth/driver'
// Import it here, so that loading it doesn't count towards the first test's time limit.
import './manager'

type Ability = 'read' | 'write' | 'notify'

/**
 * Puts a short id into the Bluetooth base UUID: '180d' becomes
 * '0000180d-0000-1000-8000-00805f9b34fb'.
 */
const fullId = (id: string) => `0000${id}-0000-1000-8000-00805f9b34fb`
/**
 * Turns '16 48' into a view of the bytes 22 and 72.
 */
const viewOf = (hex: string) =>
  new DataView(Uint8Array.from(hex.split(' '), (byte) => parseInt(byte, 16)).buffer)

function service(id: string, abilities: Record<string, Ability[]>): BleService {
  const characteristics = Object.entries(abilities).map(([own, able]) => ({
    uuid: fullId(own),
    descriptors: [],
    properties: {
      ...{ broadcast: false, writeWithoutResponse: false, indicate: false, authenticatedSignedWrites: false },
      ...{ read: able.includes('read'), write: able.includes('write'), notify: able.includes('notify') },
    },
  }))
  return { uuid: fullId(id), characteristics }
}

const machine = [service('fff0', { fff1: ['notify'], fff2: ['write'] })]

/** The services of the fake devices, by the first letter of their names. */
const PROFILES: Record<string, BleService[]> = {
  C: [service('180d', { '2a37': ['notify'] }), service('180f', { '2a19': ['read', 'notify'] })],
  V: [service('2d0d', { '2d37': ['notify'], '2d3b': ['write'] })],
  W: machine,
  B: machine,
  S: machine,
  Y: [service('fff0', { fff4: ['notify'], fff1: ['write'] })],
}

/** Fake devices, whose ids are the same as their names. */
function fakeDevices() {
  const drops = new Map<string, ((id: string) => void) | undefined>()
  const subscriptions = new Map<string, (value: DataView) => void>()
  // Cuts the short id back out of a full one, so that a subscription to 2a37 of CL831-1 is kept as
  // 'CL831-1 2a37'. `send` looks it up by this text and therefore needs the short id in lower
  // case.
  const keyOf = (id: string, characteristic: string) => `${id} ${characteristic.slice(4, 8).toLowerCase()}`
  const air = {
    isOn: true,
    // Does nothing until the driver's `initialize` puts the manager's callback here.
    onSwitch: (_isOn: boolean) => {},
    switchRadio(isOn: boolean) {
      // The state changes before the callback runs, so that a check made from within it sees the
      // new value.
      air.isOn = isOn
      air.onSwitch(isOn)
    },
    openings: 0,
    away: new Set<string>(),
    /** Devices connected to other apps: Android lists them, but they don't advertise. */
    held: [] as string[],
    refusesWrites: false,
    reads: 0,
    writes: [] as { hex: string; at: number }[],
    advertise: (_result: ScanResult) => {},
    // Without a subscription the value is dropped silently, as with a real device whose
    // notifications are off.
    send: (id: string, characteristic: string, hex: string) =>
      subscriptions.get(`${id} ${characteristic}`)?.(viewOf(hex)),
    takeAway(id: string) {
      // The device is marked as away first, so that a reconnection started by the callback already
      // fails.
      air.away.add(id)
      drops.get(id)?.(id)
    },
  }
  async function write(_id: string, _service: string, _characteristic: string, value: DataView) {
    const bytes = Array.from(new Uint8Array(value.buffer), (byte) => byte.toString(16).padStart(2, '0'))
    // The write is recorded before it may be refused, so `writes` also contains refused attempts.
    // The bytes 5 and 171 are recorded as '05 AB'.
    air.writes.push({ hex: bytes.join(' ').toUpperCase(), at: Date.now() })
    if (air.refusesWrites) throw new Error('GATT operation not permitted')
  }
  const driver: Driver = {
    echoesReads: false,
    initialize: async (onSwitch) => void (air.onSwitch = onSwitch),
    // `openings` counts each time the driver is asked for the radio's state, which is how tests
    // notice attempts to open the adapter.
    isOn: async () => (air.openings++, air.isOn),
    // Each scan replaces the callback of the one before. Stopping a scan leaves it in place.
    startScan: async (_request, onResult) => void (air.advertise = onResult),
    stopScan: async () => undefined,
    gatt: {
      async connect(id, onDrop, options) {
        if (air.away.has(id)) throw new Error(options?.timeout ? 'Connection timeout' : 'Connection failed')
        drops.set(id, onDrop)
      },
      // Removes the callback without calling it: a requested disconnection isn't reported as a
      // drop.
      disconnect: async (id) => void drops.delete(id),
      getDevices: async () => [],
      getConnectedDevices: async () => air.held.map((id) => ({ deviceId: id, name: id })),
      // The initial of the id picks the profile, so 'WLT-1' gets the services under W.
      getServices: async (id) => PROFILES[id[0]],
      read: async () => (air.reads++, viewOf('56')),
      readRssi: async () => -60,
      write,
      writeWithoutResponse: write,
      startNotifications: async (id, _, own, onValue) => void subscriptions.set(keyOf(id, own), onValue),
      stopNotifications: async (id, _, own) => void subscriptions.delete(keyOf(id, own)),
    },
  }
  return { air, driver }
}

/** Starts the device manager with a new store, fake Bluetooth and fake timers. */
export async function startManager() {
  const { air, driver } = fakeDevices()
  // The store and the events live in modules, so each test needs newly loaded ones. All imports
  // below must come after this.
  vi.resetModules()
  // Unlike `vi.mock`, this isn't moved to the top of the file, so it can use `driver`. It affects
  // only modules that are imported later.
  vi.doMock('@/runtime/bluetooth', async () => {
    const { Central } = await import('@/runtime/bluetooth/central')
    return { ...(await import('@/runtime/bluetooth/failures')), bluetooth: new Central(async () => driver) }
  })
  const { createDeviceManager } = await import('./manager')
  const { radio } = await import('../mixin-bluetooth')
  const { clock } = await import('@/runtime/clock')
  const { untypedEvents } = await import('@/runtime/events')
  const { state } = await import('@/store')
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const manager = createDeviceManager(clock)
  manager.setDevicetype()
  // The async variant also lets promise callbacks run, so `wait(0)` is enough to get past steps
  // that need no time.
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

  return {
    air,
    manager,
    radio,
    state,
    wait,
    /** Collects the arguments of an event. */
    heard(event: string) {
      const payloads: unknown[] = []
      untypedEvents.on(event, (payload) => payloads.push(payload))
      return payloads
    },
    /** Finds and connects a device. Its handler starts a second or two later. */
    async connect(name: string) {
      await manager.initBluetooth()
      // Not awaited yet, since it can only succeed after the advertisement below.
      const connected = manager.connectName(name)
      await wait(0)
      air.advertise({ device: { deviceId: name, name } })
      await wait(1)
      await connected
    },
  }
}
