import { device } from './device'
import { browserSources } from './permissions/browser'
import type { PermissionKind, PermissionState } from './permissions/sources'
import { storage } from './storage'

export { canAsk } from './permissions/sources'
export type { PermissionKind, PermissionState }

/** Services that the phone switches on and off for all apps. */
type SystemSwitch = 'location' | 'bluetooth'

const snapshot = new Map<PermissionKind, PermissionState>()
const switches: Record<SystemSwitch, boolean> = { location: true, bluetooth: false }
let watching = false

const native = () => import('./permissions/native')

const sources = async () => (device.isNative ? (await native()).nativeSources : browserSources)

/** The storage key under which a permission is remembered, as some systems don't reveal its state. */
const memoryOf = (kind: PermissionKind) => `allowed-${kind}`

/** The last known state, for callers that can't wait. */
function state(kind: PermissionKind): PermissionState {
  return snapshot.get(kind) ?? (storage.getText(memoryOf(kind)) ? 'granted' : 'prompt')
}

let lastQuestion: Promise<unknown> = Promise.resolve()

/** Asks one question at a time, since phones answer the second of two simultaneous ones with no. */
function inTurn(question: () => Promise<PermissionState>): Promise<PermissionState> {
  if (!device.isNative) return question()
  const answer = lastQuestion.then(question)
  lastQuestion = answer
  return answer
}

/** Asks the user for a permission, unless it is known to be granted. */
async function request(kind: PermissionKind): Promise<PermissionState> {
  const source = (await sources())[kind]
  await check(kind)
  // Only trust an answer from this run: the permission may have been withdrawn since the last one.
  const known = snapshot.get(kind)
  if (known === 'granted' || known === 'unsupported') return known
  // If a plugin can't ask, as while the location service is off, the question remains open.
  const answer = await inTurn(() => source.ask().catch((): PermissionState => 'prompt'))
  snapshot.set(kind, answer)
  if (device.isNative) storage.setText(memoryOf(kind), answer === 'granted' ? '1' : '')
  return answer
}

/** Reads the state without asking the user. If the system doesn't reveal it, the last answer is kept. */
async function check(kind: PermissionKind): Promise<PermissionState> {
  const source = (await sources())[kind]
  const found = await source.read().catch(() => undefined)
  if (found) snapshot.set(kind, found)
  return state(kind)
}

async function lookAtSwitches(): Promise<void> {
  if (device.isNative) {
    const { isBluetoothOn, isLocationOn } = await native()
    const [bluetooth, location] = await Promise.all([isBluetoothOn(), isLocationOn()])
    Object.assign(switches, { bluetooth, location })
    return
  }
  // Browsers don't reveal whether the location service is on. That only shows when a position is requested.
  const { bluetooth } = navigator as Navigator & { bluetooth?: { getAvailability(): Promise<boolean> } }
  switches.bluetooth = (await bluetooth?.getAvailability().catch(() => false)) ?? false
}

/** Reads the states at launch, and at every return to the app, as users may have changed them in the settings. */
async function refresh(): Promise<void> {
  if (!watching) {
    watching = true
    device.onForeground(() => void refresh())
  }
  const kinds = Object.keys(browserSources) as PermissionKind[]
  await Promise.all([...kinds.map(check), lookAtSwitches()])
  if (device.isNative) void (await native()).completeNotifications().catch(() => undefined)
}

/** Opens the app's page in the system's settings, or on Android the page with this name. */
async function openSettings(action = ''): Promise<void> {
  if (!device.isNative) throw { errMsg: 'openSettings:fail a browser has no settings page for an app' }
  await (await native()).openSettingsPage(action)
}

export const permissions = {
  state,
  check,
  request,
  refresh,
  openSettings,
  isSwitchedOn: (name: SystemSwitch): boolean => switches[name],
  /** Reports a change that happened while the app was in the foreground. */
  noteSwitch(name: SystemSwitch, isOn: boolean): void {
    switches[name] = isOn
  },
}
