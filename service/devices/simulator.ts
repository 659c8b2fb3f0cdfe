/**
 * Defines `navigator.bluetooth` with a heart-rate strap and a treadmill, and `devices` to control them. It is loaded as
 * a single script, so it can't import anything.
 */

export interface DeviceControls {
  setPulse(rate: number): void
  /** Moves a device out of range: it disconnects, and is no longer listed. */
  takeAway(name: string): void
  bringBack(name: string): void
  switchRadio(isOn: boolean): void
}

declare global {
  var devices: DeviceControls
}

interface Behaviour {
  read?(): number[]
  /** Returns a value to send each second while the app is subscribed. */
  each?(): number[]
  notifies?: boolean
  /** Handles a write. The reply is sent as a notification of the characteristic `answersOn`. */
  answer?(request: number[]): number[] | undefined
  answersOn?: string
}

/** The characteristics of each service, with 16-bit ids. */
type Profile = Record<string, Record<string, Behaviour>>

const LATENCY = 20
/** In ms. Browsers only open their device chooser this soon after a tap. */
const TAP_COUNTS_FOR = 5000
/** The storage key for the services that the page may use on each device. Like in a browser, they survive a reload. */
const GRANTS = 'simulated-bluetooth-grants'
/** The storage key for a part of the devices' ids, which change when the browser is restarted. */
const SESSION = 'simulated-bluetooth-session'

const fullId = (id: string) => `0000${id}-0000-1000-8000-00805f9b34fb`
const latency = () => new Promise((resolve) => setTimeout(resolve, LATENCY))
const session = (): string => (sessionStorage[SESSION] ??= String(Date.now()))
const grants = (): Record<string, string[] | undefined> => JSON.parse(sessionStorage.getItem(GRANTS) ?? '{}')

function found<T>(item: T | undefined, message: string): T {
  if (!item) throw new DOMException(message, 'NotFoundError')
  return item
}

/** When the page was last tapped. In a browser controlled by a test, every step counts as a tap. */
let tappedAt = 0
addEventListener('click', () => (tappedAt = Date.now()), { capture: true })
Object.defineProperty(navigator, 'userActivation', {
  get: () => ({ isActive: Date.now() - tappedAt < TAP_COUNTS_FOR, hasBeenActive: tappedAt > 0 }),
})

let isRadioOn = true
let pulse = 72

class SimulatedCharacteristic extends EventTarget {
  readonly uuid: string
  readonly service: SimulatedService
  readonly properties: Record<string, boolean>
  value?: DataView
  private readonly behaviour: Behaviour
  private isNotifying = false
  private timer?: number

  constructor(service: SimulatedService, id: string, behaviour: Behaviour) {
    super()
    this.service = service
    this.uuid = fullId(id)
    this.behaviour = behaviour
    this.properties = {
      read: Boolean(behaviour.read),
      notify: Boolean(behaviour.notifies),
      writeWithoutResponse: Boolean(behaviour.answer),
      write: false,
      indicate: false,
    }
  }

  async getDescriptors() {
    return []
  }

  async readValue() {
    await this.request('read')
    this.change(this.behaviour.read?.() ?? [])
    return this.value
  }

  async writeValueWithResponse() {
    await this.request('write')
  }

  async writeValueWithoutResponse(view: DataView) {
    await this.request('writeWithoutResponse')
    const { answer, answersOn = '' } = this.behaviour
    const reply = answer?.([...new Uint8Array(view.buffer, view.byteOffset, view.byteLength)])
    const channel = await this.service.getCharacteristic(fullId(answersOn))
    if (reply) void latency().then(() => channel.isNotifying && channel.change(reply))
  }

  async startNotifications() {
    await this.request('notify')
    this.silence()
    this.isNotifying = true
    const { each } = this.behaviour
    if (each) this.timer = window.setInterval(() => this.change(each()), 1000)
  }

  async stopNotifications() {
    await this.request('notify')
    this.silence()
  }

  silence() {
    this.isNotifying = false
    clearInterval(this.timer)
  }

  private change(bytes: number[]) {
    this.value = new DataView(Uint8Array.from(bytes).buffer)
    this.dispatchEvent(new Event('characteristicvaluechanged'))
  }

  private async request(property: string) {
    await latency()
    if (!this.service.device.services?.includes(this.service)) {
      throw new DOMException('GATT Server is disconnected.', 'NetworkError')
    }
    if (!this.properties[property])
      throw new DOMException('GATT operation not permitted.', 'NotSupportedError')
  }
}

class SimulatedService {
  readonly device: SimulatedDevice
  readonly uuid: string
  readonly characteristics: SimulatedCharacteristic[]

  constructor(device: SimulatedDevice, id: string, behaviours: Record<string, Behaviour>) {
    this.device = device
    this.uuid = fullId(id)
    this.characteristics = Object.entries(behaviours).map(
      ([id, behaviour]) => new SimulatedCharacteristic(this, id, behaviour),
    )
  }

  async getCharacteristics() {
    return this.characteristics
  }

  async getCharacteristic(id: string) {
    return found(
      this.characteristics.find(({ uuid }) => uuid === id),
      'No such characteristic.',
    )
  }
}

/** A simulated device, which is also its own GATT server. */
class SimulatedDevice extends EventTarget {
  readonly gatt = this
  readonly name: string
  readonly profile: Profile
  private knownAs?: string
  isInRange = true
  /** These are new objects for each connection, as in a real browser. */
  services?: SimulatedService[]

  constructor(name: string, profile: Profile) {
    super()
    this.name = name
    this.profile = profile
  }

  get id() {
    return (this.knownAs ??= btoa(this.name + session()))
  }

  get connected() {
    return Boolean(this.services)
  }

  async connect() {
    await latency()
    if (!isRadioOn || !this.isInRange) throw new DOMException('Connection attempt failed.', 'NetworkError')
    this.services ??= Object.entries(this.profile).map(([id, rest]) => new SimulatedService(this, id, rest))
    return this
  }

  disconnect() {
    if (!this.services) return
    for (const { characteristics } of this.services) characteristics.forEach((each) => each.silence())
    this.services = undefined
    this.dispatchEvent(new Event('gattserverdisconnected'))
  }

  async getPrimaryServices() {
    if (!this.services) throw new DOMException('GATT Server is disconnected.', 'NetworkError')
    return this.services.filter(({ uuid }) => grants()[this.id]?.includes(uuid))
  }

  async getPrimaryService(id: string) {
    return found(
      (await this.getPrimaryServices()).find(({ uuid }) => uuid === id),
      'No such service.',
    )
  }
}

const xor = (bytes: number[]) => bytes.reduce((checksum, byte) => checksum ^ byte, 0)

/**
 * The treadmill, with 0.5 to 12 km/h and inclines up to 15. Like a real one, it ignores messages with a wrong checksum.
 */
function treadmill(): Behaviour['answer'] {
  const run = { status: 0, speed: 0, incline: 0, seconds: 0, metres: 0, since: Date.now() }
  const word = (value: number) => [value & 0xff, (value >> 8) & 0xff]

  function advance() {
    const seconds = run.status === 1 ? (Date.now() - run.since) / 1000 : 0
    run.seconds += seconds
    run.metres += (run.speed / 36) * seconds
    run.since = Date.now()
  }

  function data([command, action, speed, incline]: number[]): number[] | undefined {
    advance()
    if (command === 0x50) return [0, 120, 5, 15, 0]
    if (command === 0x51) {
      const counters = [run.seconds, run.metres / 10, run.metres * 0.6].flatMap(word)
      return [0, run.status, ...counters, pulse, run.speed, run.incline, 0, 0]
    }
    if (command !== 0x53 || action === undefined) return undefined
    Object.assign(run, { status: action, speed, incline }, action === 0 && { seconds: 0, metres: 0 })
    return [action]
  }

  return (request) => {
    const body = request.slice(1, -2)
    if (request[0] !== 0xaa || request.at(-1) !== 0xbb || request.at(-2) !== xor(body)) return undefined
    const reply = data(body)
    return reply && [0xcc, body[0], ...reply, xor([body[0], ...reply]), 0xdd]
  }
}

const all = [
  new SimulatedDevice('CL831-0042', {
    '180d': { '2a37': { notifies: true, each: () => [0x16, pulse] } },
    '180f': { '2a19': { notifies: true, read: () => [86] } },
  }),
  new SimulatedDevice('WLT-0007', {
    fff0: { fff1: { notifies: true }, fff2: { answer: treadmill(), answersOn: 'fff1' } },
  }),
]

/** Shows a dialog like the browser's device chooser. Resolves with undefined if it is cancelled. */
function choose(offered: SimulatedDevice[]): Promise<SimulatedDevice | undefined> {
  const dialog = document.createElement('dialog')
  dialog.ariaLabel = dialog.textContent = '选择模拟设备'
  dialog.style.cssText = 'margin:auto;width:260px;padding:16px;border:0;border-radius:14px;text-align:center'
  for (const name of [...offered.map((device) => device.name), '取消']) {
    const button = dialog.appendChild(document.createElement('button'))
    button.textContent = name
    button.style.cssText =
      'width:100%;height:44px;margin-top:8px;border:0;border-radius:22px;background:#ebedf0'
    button.onclick = () => dialog.close(name)
  }
  document.body.appendChild(dialog).showModal()
  return new Promise((resolve) => {
    dialog.onclose = () => {
      dialog.remove()
      resolve(offered.find(({ name }) => name === dialog.returnValue))
    }
  })
}

class SimulatedRadio extends EventTarget {
  async getAvailability() {
    return isRadioOn
  }

  async getDevices() {
    return all.filter(({ id }) => grants()[id])
  }

  async requestDevice(options: { filters?: { services?: string[] }[]; optionalServices?: string[] }) {
    if (!navigator.userActivation.isActive)
      throw new DOMException('Must be handling a user gesture to show a permission request.', 'SecurityError')
    if (!isRadioOn) throw new DOMException('Bluetooth adapter not available.', 'NotFoundError')
    const wanted = options.filters?.flatMap(({ services = [] }) => services) ?? []
    const fits = ({ profile }: SimulatedDevice) =>
      !wanted.length || Object.keys(profile).some((id) => wanted.includes(fullId(id)))
    const chosen = await choose(all.filter((device) => device.isInRange && fits(device)))
    const device = found(chosen, 'User cancelled the requestDevice() chooser.')
    const allowed = [...wanted, ...(options.optionalServices ?? [])]
    sessionStorage.setItem(GRANTS, JSON.stringify({ ...grants(), [device.id]: allowed }))
    return device
  }
}

const radio = new SimulatedRadio()
Object.defineProperty(navigator, 'bluetooth', { value: radio, configurable: true })

const named = (name: string) =>
  found(
    all.find((device) => device.name === name),
    `No device is called ${name}.`,
  )

globalThis.devices = {
  setPulse(rate) {
    pulse = rate
  },
  takeAway(name) {
    named(name).isInRange = false
    named(name).disconnect()
  },
  bringBack(name) {
    named(name).isInRange = true
  },
  switchRadio(isOn) {
    isRadioOn = isOn
    if (!isOn) all.forEach((device) => device.disconnect())
    radio.dispatchEvent(new Event('availabilitychanged'))
  },
}
