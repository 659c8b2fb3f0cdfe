import { clock } from '../clock'
import { EventBus } from '../events'
import { toFoundDevice, type Driver } from './driver'
import { BLE_CODE, failure, toFailure } from './failures'
import { Link } from './link'
import type {
  AdapterState,
  BleSuccess,
  Characteristic,
  CharacteristicAddress,
  CharacteristicValue,
  ConnectionState,
  DiscoveryOptions,
  FoundDevice,
  ListedService,
  NamedDevice,
  PermissionAnswers,
} from './types'

interface Attempt {
  isCancelled: boolean
  done?: Promise<void>
}

/** Runs an operation, and rejects with an error code if it fails. */
async function outcome(name: string, work: () => Promise<unknown>, fallback?: number): Promise<BleSuccess> {
  try {
    await work()
  } catch (error) {
    throw toFailure(error, fallback)
  }
  return { errMsg: `${name}:ok` }
}

/** The phone's Bluetooth LE adapter, with its scan and its connections. */
export class Central {
  private driver?: Promise<Driver>
  private state?: AdapterState
  /** The current scan's results that haven't been reported yet. A scan that isn't this one is over. */
  private scan?: FoundDevice[]
  private readonly bus = new EventBus()
  private readonly found = new Map<string, FoundDevice>()
  private readonly links = new Map<string, Link>()
  private readonly attempts = new Map<string, Attempt>()

  constructor(private readonly load: () => Promise<Driver>) {}

  onAdapterChange(listener: (state: AdapterState) => void): () => void {
    return this.bus.on('adapter', listener)
  }

  onDeviceFound(listener: (report: { devices: FoundDevice[] }) => void): () => void {
    return this.bus.on('found', listener)
  }

  onConnectionChange(listener: (state: ConnectionState) => void): () => void {
    return this.bus.on('connection', listener)
  }

  /** Reports the values of notifications and of reads. */
  onValue(listener: (value: CharacteristicValue) => void): () => void {
    return this.bus.on('value', listener)
  }

  openAdapter(): Promise<BleSuccess> {
    return outcome('openAdapter', () => this.switchedOn())
  }

  /** Ends the scan and every connection. */
  closeAdapter(): Promise<BleSuccess> {
    return outcome('closeAdapter', async () => {
      const ids = [...this.links.keys(), ...this.attempts.keys()]
      await Promise.all([this.stopDiscovery(), ...ids.map((id) => this.disconnect(id))])
      this.found.clear()
    })
  }

  /** Rejects before the adapter was opened, since reading its state may ask the user for the permission. */
  async adapterState(): Promise<AdapterState> {
    if (!this.driver) throw failure(BLE_CODE.unsupported, 'the adapter is not open')
    return this.lookAtSwitch(await this.driver)
  }

  /** Android only: other systems ask by themselves. */
  async requestPermissions(names: string[]): Promise<PermissionAnswers> {
    const { android } = await this.load()
    if (!android) throw failure(BLE_CODE.unsupported, 'only Android has these permissions')
    return android.requestPermissions(names)
  }

  /** Shows Android's request to switch Bluetooth on. The answer arrives as an adapter change. */
  requestEnable(): Promise<BleSuccess> {
    return outcome('requestEnable', async () => {
      const driver = await this.initialized()
      if (!(await driver.isOn())) driver.android?.requestEnable().catch(() => undefined)
    })
  }

  /** Whether the location service is on; null if the system doesn't tell. */
  async isLocationOn(): Promise<boolean | null> {
    return (await this.load()).android?.isLocationOn() ?? null
  }

  /** In a browser this opens the chooser, and only `wantedServices` can be used on the chosen device. */
  startDiscovery(options: DiscoveryOptions = {}, wantedServices: string[] = []): Promise<BleSuccess> {
    return outcome('startDiscovery', async () => {
      const { services = [], allowDuplicatesKey = false, interval = 0 } = options
      const request = { services, optionalServices: wantedServices, allowDuplicates: allowDuplicatesKey }
      const scan: FoundDevice[] = (this.scan = [])
      const driver = await this.switchedOn()
      if (this.scan !== scan) return
      if (this.state?.discovering) await driver.stopScan()
      try {
        await driver.startScan(request, (result) => this.collect(scan, toFoundDevice(result), interval))
      } catch (error) {
        if (this.scan === scan) this.endScan()
        throw error
      }
      if (this.scan === scan) this.update({ available: true, discovering: true })
    })
  }

  stopDiscovery(): Promise<BleSuccess> {
    return outcome('stopDiscovery', async () => {
      this.endScan()
      await (await this.driver)?.stopScan()
    })
  }

  async discoveredDevices(): Promise<FoundDevice[]> {
    return [...this.found.values()].map((device) => ({ ...device }))
  }

  /** Devices that are connected to the phone and offer one of the services, or all of them if the list is empty. */
  async connectedDevices(services: string[] = []): Promise<NamedDevice[]> {
    const { gatt } = await this.initialized()
    // Add the devices known to the app: most browsers fail here, iOS needs service ids, and Android ignores them.
    const system = await gatt.getConnectedDevices(services).catch(() => [])
    const names = new Map([...this.links.keys()].map((id) => [id, this.found.get(id)?.name ?? '']))
    for (const { deviceId, name } of system) names.set(deviceId, name || names.get(deviceId) || '')
    const wanted = services.map((uuid) => uuid.toUpperCase())
    const fits = (id: string) =>
      !wanted.length ||
      (this.found.get(id)?.advertisServiceUUIDs.some((uuid) => wanted.includes(uuid)) ?? true)
    return [...names].filter(([id]) => fits(id)).map(([deviceId, name]) => ({ deviceId, name }))
  }

  /** Without `timeout` (ms) the system's own limit applies. Overlapping calls share one attempt. */
  connect(deviceId: string, timeout?: number): Promise<BleSuccess> {
    const connect = async () => {
      if (this.links.has(deviceId)) throw failure(BLE_CODE.alreadyConnected, 'already connected')
      const attempt = this.attempts.get(deviceId) ?? { isCancelled: false }
      attempt.isCancelled = false
      this.attempts.set(deviceId, attempt)
      attempt.done ??= this.establish(deviceId, attempt, timeout).finally(() =>
        this.attempts.delete(deviceId),
      )
      await attempt.done
    }
    return outcome('connect', connect, BLE_CODE.connectFailed)
  }

  disconnect(deviceId: string): Promise<BleSuccess> {
    return outcome('disconnect', async () => {
      const attempt = this.attempts.get(deviceId)
      if (attempt) attempt.isCancelled = true
      if (!this.links.has(deviceId)) return
      await (await this.initialized()).gatt.disconnect(deviceId)
      this.dropLink(deviceId)
    })
  }

  async services(deviceId: string): Promise<ListedService[]> {
    return this.link(deviceId).services()
  }

  async characteristics(deviceId: string, serviceId: string): Promise<Characteristic[]> {
    return this.link(deviceId).characteristics(serviceId)
  }

  setNotify(address: CharacteristicAddress, isOn: boolean): Promise<BleSuccess> {
    return outcome('setNotify', () => this.link(address.deviceId).setNotify(address, isOn))
  }

  /** The value goes to the listeners of `onValue`. */
  read(address: CharacteristicAddress): Promise<BleSuccess> {
    return outcome('read', () => this.link(address.deviceId).read(address))
  }

  write(address: CharacteristicAddress, value: ArrayBuffer): Promise<BleSuccess> {
    return outcome('write', () => this.link(address.deviceId).write(address, value))
  }

  /** The signal strength in dBm. Fails in a browser. */
  async rssi(deviceId: string): Promise<number> {
    return this.link(deviceId).rssi()
  }

  private initialized(): Promise<Driver> {
    const initialize = async () => {
      const driver = await this.load()
      await driver.initialize((isOn) => this.onSwitch(isOn))
      return driver
    }
    return (this.driver ??= initialize().catch((error: unknown) => {
      // Load it again next time, since the user may have given the permission by then.
      this.driver = undefined
      throw toFailure(error, BLE_CODE.unsupported)
    }))
  }

  private async switchedOn(): Promise<Driver> {
    const driver = await this.initialized()
    if (!(await this.lookAtSwitch(driver)).available) throw failure(BLE_CODE.switchedOff, 'Bluetooth is off')
    return driver
  }

  private async lookAtSwitch(driver: Driver): Promise<AdapterState> {
    return this.onSwitch(await driver.isOn().catch((error: unknown) => Promise.reject(toFailure(error))))
  }

  private onSwitch(available: boolean): AdapterState {
    const state = { available, discovering: available && (this.state?.discovering ?? false) }
    this.update(state)
    if (!available) {
      this.scan = undefined
      // Not every system reports that its connections end when Bluetooth is switched off.
      for (const deviceId of [...this.links.keys()]) this.dropLink(deviceId)
    }
    return { ...state }
  }

  private update(state: AdapterState): void {
    if (state.available === this.state?.available && state.discovering === this.state.discovering) return
    this.state = state
    this.bus.emit('adapter', { ...state })
  }

  private endScan(): void {
    this.scan = undefined
    if (this.state) this.update({ ...this.state, discovering: false })
  }

  /** Collects results and reports them after a delay, so that they never arrive before the scan was confirmed. */
  private collect(scan: FoundDevice[], device: FoundDevice, interval: number): void {
    this.found.set(device.deviceId, device)
    if (scan.push({ ...device }) > 1) return
    clock.setTimeout(() => {
      const devices = scan.splice(0)
      if (this.scan === scan) this.bus.emit('found', { devices })
    }, interval)
  }

  private async establish(deviceId: string, attempt: Attempt, timeout?: number): Promise<void> {
    const driver = await this.switchedOn()
    // A device known from an earlier run has to be looked up before it can be connected.
    if (!this.found.has(deviceId)) {
      const known = await driver.gatt.getDevices([deviceId]).catch(() => [])
      for (const device of known) this.found.set(device.deviceId, toFoundDevice({ device }))
    }
    await driver.gatt.connect(deviceId, () => this.dropLink(deviceId), timeout ? { timeout } : undefined)
    if (attempt.isCancelled) {
      await driver.gatt.disconnect(deviceId)
      throw failure(BLE_CODE.connectFailed, 'disconnected while connecting')
    }
    this.links.set(deviceId, new Link(driver, deviceId, (value) => this.bus.emit('value', value)))
    this.bus.emit('connection', { deviceId, connected: true })
  }

  private dropLink(deviceId: string): void {
    this.links.get(deviceId)?.close()
    if (this.links.delete(deviceId)) this.bus.emit('connection', { deviceId, connected: false })
  }

  private link(deviceId: string): Link {
    const link = this.links.get(deviceId)
    if (!link) throw failure(BLE_CODE.notConnected, 'not connected')
    return link
  }
}
