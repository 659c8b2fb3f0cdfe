import { markRaw, reactive, toRaw } from 'vue'
import { credentials } from '@/runtime/credentials'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { storage } from '@/runtime/storage'
import { memberCodeOf, mendMember, SECRETS, withoutSecrets } from './member'
import { PEOPLE, readPeople, storePeople } from './people'
import { defaults, type StoreKey, type StoreState, type User } from './state'
import { newTokens, signOuts } from './tabs'

export * from './state'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Another tab of the browser has signed out. */
    'signed-out-elsewhere': []
  }
}

/** A store key, or a dotted path below one: "vuex_device.netStatus". */
type StoreName = StoreKey | `${StoreKey}.${string}`

/**
 * The kept record. Each of its fields is an item of its own in the storage: a browser takes 40 ms to write a long
 * contact list again, which a new token must not cost.
 */
const ENTRY = 'lifeData'
const itemOf = (key: StoreKey) => `${ENTRY}.${key}`

const PERSISTED: StoreKey[] = [
  'vuex_setting',
  'vuex_user',
  'vuex_down',
  'vuex_repost',
  'vuex_group',
  'vuex_list',
  'vuex_msglist',
  'vuex_noticelist',
  'vuex_classes',
  'vuex_child',
  'vuex_blueDevices',
  'vuex_devicetype',
  'vuex_evaluatedata',
  'vuex_bindVantor',
  'vuex_bindHeart',
  'vuex_bindBike',
  'vuex_bindTreadmill',
  'vuex_bindScale',
  'vuex_bindYasee',
  'vuex_bindBodyfat',
  'vuex_bindRing',
  'vuex_dataRing',
]

/** Every launch starts without a picked class or child. */
const FRESH_AT_LAUNCH: StoreKey[] = ['vuex_classes', 'vuex_child']

export const state: StoreState = reactive(defaults())

export const storeKeys = Object.keys(state) as StoreKey[]

/** The secrets as the secure store has them or is about to. */
const secured = new Map<string, string>()

/** Who was signed in here when the user record was last stored, and with which token. */
let storedMember = ''
let storedToken: User['token']

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

const isOfPeople = (key: StoreKey): key is (typeof PEOPLE)[number] => PEOPLE.some((name) => name === key)

const isStoreKey = (name: string): name is StoreKey => Object.hasOwn(state, name)

export function isStoreName(name: string): name is StoreName {
  return isStoreKey(name.split('.')[0])
}

/** An iPhone keeps the secrets of a deleted app, which would sign its last member in again. */
async function forgetDeletedApp(): Promise<void> {
  await Promise.all(SECRETS.map((name) => credentials.write(name, ''))).catch(() => undefined)
}

/** Overlays the defaults with what the last run kept. Called once, before the app is mounted. */
export async function restore(): Promise<void> {
  const entry = storage.get(ENTRY)
  if (!entry && !storage.get(itemOf('vuex_user'))) await forgetDeletedApp()
  const secrets = await credentials.read([...SECRETS])
  const whole = new Map<string, unknown>(isRecord(entry) ? Object.entries(entry) : [])
  for (const key of PERSISTED) {
    const value = whole.get(key) ?? storage.get(itemOf(key))
    if (isRecord(value) && !FRESH_AT_LAUNCH.includes(key)) put(key, ofItsKind(key, value))
  }
  for (const name of SECRETS) secured.set(name, secrets[name] ?? '')
  Object.assign(state.vuex_user, secrets)
  storedToken = state.vuex_user.token
  storage.onChange(followTabs)
  device.onForeground(followTabs)
  // An earlier version may have stored secrets or wrong types in the member record.
  if (Object.keys(state.vuex_user.userInfo ?? {}).length) persistUser()
  if (!whole.size) return
  // An entry in one piece becomes items, and the secrets that it may hold move to where they belong.
  storage.remove(ENTRY)
  PERSISTED.forEach(persist)
}

let people: Promise<unknown> | undefined

/** Reads what a large school's people need a file for. The home page does without them. */
export function restorePeople(): Promise<unknown> {
  const read = async (key: 'vuex_group' | 'vuex_list') => {
    const list = await readPeople(itemOf(key))
    if (list) put(key, list)
  }
  people ??= Promise.all([read('vuex_group'), read('vuex_list')])
  return people
}

/** A service may send a list as a record of its numbers, and an empty record as a list; earlier versions stored both. */
function ofItsKind(key: StoreKey, value: object): object {
  // Its default is a list, but everybody writes a record.
  if (key === 'vuex_noticelist') return value
  if (Array.isArray(state[key])) return Object.values(value).filter(isRecord)
  return Array.isArray(value) ? state[key] : value
}

/** What stands at a dotted name; undefined where the path ends early. */
export function valueAt(name: string): unknown {
  return name
    .split('.')
    .reduce<unknown>(
      (record, field) =>
        isRecord(record) && Object.hasOwn(record, field) ? Reflect.get(record, field) : undefined,
      state,
    )
}

/**
 * The one way to write the store. An absent value empties: a whole key becomes {}, a field below it null.
 * The store keeps the value it is given, so a caller that goes on changing a record passes a copy.
 */
export function $uStore(name: StoreName, value?: unknown): void {
  const [key, ...path] = name.split('.')
  if (!isStoreKey(key)) return
  if (path.length) setBelow(state[key], path, value ?? null)
  else put(key, value ?? {})
  // Nobody watches what lies below: a copy tells of the change.
  if (path.length && isOfPeople(key))
    put(key, Array.isArray(state[key]) ? [...state[key]] : { ...state[key] })
  if (PERSISTED.includes(key)) persist(key)
}

function put(key: StoreKey, value: unknown): void {
  Object.assign(state, { [key]: isOfPeople(key) && isRecord(value) ? markRaw(value) : value })
}

function setBelow(record: object, [field, ...rest]: string[], value: unknown): void {
  if (!rest.length) {
    Reflect.set(record, field, value)
    return
  }
  // Own fields only: names also come from the service and must not reach a prototype.
  if (!Object.hasOwn(record, field) || !isRecord(Reflect.get(record, field))) Reflect.set(record, field, {})
  setBelow(Reflect.get(record, field), rest, value)
}

function persist(key: StoreKey): void {
  if (key === 'vuex_user') persistUser()
  else if (key === 'vuex_group' || key === 'vuex_list') storePeople(itemOf(key), toRaw(state)[key])
  else storage.set(itemOf(key), toRaw(state)[key])
}

function persistUser(): void {
  if (isRecord(state.vuex_user.userInfo)) mendMember(state.vuex_user.userInfo)
  // A tab that slept through a sign-out must not write its token back.
  if (followTabs()) return
  const user = toRaw(state).vuex_user
  const former = storedMember
  const isNewToken = user.token !== storedToken
  storedMember = memberCodeOf(user)
  storedToken = user.token
  secure()
  // Nor may a signed-out tab overwrite the member who signed in in another tab.
  if (!former && !storedMember && isMemberStored()) return
  storage.set(itemOf('vuex_user'), withoutSecrets(user))
  if (former && former !== storedMember) signOuts.leave()
  if (isNewToken && user.token) newTokens.leave()
}

function storedUser(): User {
  const user = storage.get(itemOf('vuex_user'))
  return isRecord(user) ? { ...user } : {}
}

const isMemberStored = () => Boolean(memberCodeOf(storedUser()))

/** Does what another tab did: has the App sign out, or takes the renewed token. True after a sign-out. */
function followTabs(): boolean {
  const isRenewed = newTokens.take()
  if (signOuts.take()) {
    storedMember = ''
    events.emit('signed-out-elsewhere')
    return true
  }
  // A token that this tab has just been given is newer still.
  if (isRenewed && state.vuex_user.token === storedToken) followToken(storedUser())
  return false
}

function followToken(user: User): void {
  if (!user.token || memberCodeOf(user) !== memberCodeOf(state.vuex_user)) return
  storedToken = user.token
  state.vuex_user.token = user.token
}

function secure(): void {
  for (const name of SECRETS) {
    const value = String(state.vuex_user[name] ?? '')
    if (value === secured.get(name)) continue
    secured.set(name, value)
    // After a failure the next commit tries again.
    credentials.write(name, value).catch(() => secured.delete(name))
  }
}
