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
    /** The user has signed out in another browser tab. */
    'signed-out-elsewhere': []
  }
}

/** A key of the store, or a path below one, such as "vuex_device.netStatus". */
type StoreName = StoreKey | `${StoreKey}.${string}`

/**
 * The storage key of the store. Each field is stored separately: writing a long contact list takes a browser 40 ms,
 * which shouldn't happen for every new token.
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

/** Keys that aren't restored: each start begins without a selected class or child. */
const FRESH_AT_LAUNCH: StoreKey[] = ['vuex_classes', 'vuex_child']

export const state: StoreState = reactive(defaults())

export const storeKeys = Object.keys(state) as StoreKey[]

/** The secrets that are in the secure storage, or being written to it. */
const secured = new Map<string, string>()

/** The member who was signed in when the user record was last stored, and their token. */
let storedMember = ''
let storedToken: User['token']

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

const isOfPeople = (key: StoreKey): key is (typeof PEOPLE)[number] => PEOPLE.some((name) => name === key)

const isStoreKey = (name: string): name is StoreKey => Object.hasOwn(state, name)

export function isStoreName(name: string): name is StoreName {
  return isStoreKey(name.split('.')[0])
}

/** Deletes old secrets: iPhones keep those of a deleted app, so a new installation would sign in its last user. */
async function forgetDeletedApp(): Promise<void> {
  await Promise.all(SECRETS.map((name) => credentials.write(name, ''))).catch(() => undefined)
}

/** Restores the stored values. Called once, before the app is mounted. */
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
  // Earlier versions may have stored secrets or wrong types in the member's record.
  if (Object.keys(state.vuex_user.userInfo ?? {}).length) persistUser()
  if (!whole.size) return
  // Earlier versions stored everything in one entry. Move it to separate ones, and the secrets to the secure storage.
  storage.remove(ENTRY)
  PERSISTED.forEach(persist)
}

let people: Promise<unknown> | undefined

/** Loads the people of a large school, who are stored in files. The home page doesn't need them. */
export function restorePeople(): Promise<unknown> {
  const read = async (key: 'vuex_group' | 'vuex_list') => {
    const list = await readPeople(itemOf(key))
    if (list) put(key, list)
  }
  people ??= Promise.all([read('vuex_group'), read('vuex_list')])
  return people
}

/** Corrects a value's type: the service may send a list as an object with numbers, or an empty object as a list. */
function ofItsKind(key: StoreKey, value: object): object {
  // The default is a list, but all other code uses an object.
  if (key === 'vuex_noticelist') return value
  if (Array.isArray(state[key])) return Object.values(value).filter(isRecord)
  return Array.isArray(value) ? state[key] : value
}

/** The value at a path; undefined if it doesn't exist. */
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
 * Changes the store. All changes must use this function. An undefined value resets: a whole key becomes {}, a field
 * below it null. The store keeps the value itself, so pass a copy if you continue to change it.
 */
export function $uStore(name: StoreName, value?: unknown): void {
  const [key, ...path] = name.split('.')
  if (!isStoreKey(key)) return
  if (path.length) setBelow(state[key], path, value ?? null)
  else put(key, value ?? {})
  // Changes inside these lists aren't observed, so replace the list by a copy.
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
  // Only use own properties: names may come from the service, and must not reach a prototype.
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
  // A tab that has missed a sign-out must not store its token again.
  if (followTabs()) return
  const user = toRaw(state).vuex_user
  const former = storedMember
  const isNewToken = user.token !== storedToken
  storedMember = memberCodeOf(user)
  storedToken = user.token
  secure()
  // A tab in which nobody is signed in must not overwrite the member who has signed in in another one.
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

/** Follows changes in another tab: signs out, or takes over a renewed token. Returns whether it has signed out. */
function followTabs(): boolean {
  const isRenewed = newTokens.take()
  if (signOuts.take()) {
    storedMember = ''
    events.emit('signed-out-elsewhere')
    return true
  }
  // If this tab has just received a token, that is even newer.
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
    // If it fails, try again with the next change.
    credentials.write(name, value).catch(() => secured.delete(name))
  }
}
