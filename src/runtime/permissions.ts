import { device } from './device'
import { browserSources } from './permissions/browser'
import type { PermissionKind, PermissionState } from './permissions/sources'
import { storage } from './storage'

export { canAsk } from './permissions/sources'
export type { PermissionKind, PermissionState }

/** What a phone switches on and off for all its apps together. */
type SystemSwitch = 'location' | 'bluetooth'

const snapshot = new Map<PermissionKind, PermissionState>()
const switches: Record<SystemSwitch, boolean> = { location: true, bluetooth: false }
let watching = false

const native = () => import('./permissions/native')

const sources = async () => (device.isNative ? (await native()).nativeSources : browserSources)

/** Where a phone keeps a state to itself, the yes of an earlier run is remembered. */
const memoryOf = (kind: PermissionKind) => `allowed-${kind}`

/** The last known state, for callers that can't wait. */
function state(kind: PermissionKind): PermissionState {
  return snapshot.get(kind) ?? (storage.getText(memoryOf(kind)) ? 'granted' : 'prompt')
}

let lastQuestion: Promise<unknown> = Promise.resolve()

/** A phone answers the second of two questions that come together with no. A browser lets them stand side by side. */
function inTurn(question: () => Promise<PermissionState>): Promise<PermissionState> {
  if (!device.isNative) return question()
  const answer = lastQuestion.then(question)
  lastQuestion = answer
  return answer
}

/** Puts the question to the person, unless the answer is known to be yes. */
async function request(kind: PermissionKind): Promise<PermissionState> {
  const source = (await sources())[kind]
  await check(kind)
  // A yes of an earlier run may have been withdrawn since.
  const known = snapshot.get(kind)
  if (known === 'granted' || known === 'unsupported') return known
  // A plugin that can't ask (positioning is off, say) leaves the question open.
  const answer = await inTurn(() => source.ask().catch((): PermissionState => 'prompt'))
  snapshot.set(kind, answer)
  if (device.isNative) storage.setText(memoryOf(kind), answer === 'granted' ? '1' : '')
  return answer
}

/** Reads the states again without a prompt. Those that the system doesn't reveal keep their last answer. */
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
  // A browser doesn't reveal the location switch: there a search that finds no position tells.
  const { bluetooth } = navigator as Navigator & { bluetooth?: { getAvailability(): Promise<boolean> } }
  switches.bluetooth = (await bluetooth?.getAvailability().catch(() => false)) ?? false
}

/** Called at launch; from then on every return to the app looks again, since people come back from the settings. */
async function refresh(): Promise<void> {
  if (!watching) {
    watching = true
    device.onForeground(() => void refresh())
  }
  const kinds = Object.keys(browserSources) as PermissionKind[]
  await Promise.all([...kinds.map(check), lookAtSwitches()])
  if (device.isNative) void (await native()).completeNotifications().catch(() => undefined)
}

/** The app's own page in the system's settings, or the page that Android knows by this name. */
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
  /** For a group that learns of a change while the app is in front. */
  noteSwitch(name: SystemSwitch, isOn: boolean): void {
    switches[name] = isOn
  },
}
