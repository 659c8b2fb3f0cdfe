import { sleep } from '@/lib/time/small'
import { BLE_CODE, bluetooth, type Characteristic } from '@/runtime/bluetooth'
import { getError, setError } from './errors'
import { serviceKind, type ServiceKind } from './names'
import { sort, upper } from './utils'
import { requireIds } from './values'

export type { Characteristic }

export interface Service {
  uuid: string
  type?: ServiceKind
  /** 1 if it matches a filter. */
  need: 0 | 1
  characteristics: Characteristic[]
}

/** The beginnings of ids in upper or lower case, as a list or joined by ",". */
type Prefixes = string | string[]

/** The filters. `service` also accepts the names of kinds; true means any characteristic, or any with that property. */
export interface ServiceFilters {
  service?: Prefixes
  character?: Prefixes | boolean
  write?: Prefixes | boolean
  read?: Prefixes | boolean
  notify?: Prefixes | boolean
}

const NO_MATCH = '未找到指定过滤服务'
const RETRY_DELAY = 1000
const MOST_TRIES = 10

const ABILITIES: [keyof ServiceFilters, (characteristic: Characteristic) => boolean][] = [
  ['character', () => true],
  ['write', ({ properties }) => properties.write],
  ['read', ({ properties }) => properties.read],
  ['notify', ({ properties }) => properties.notify || properties.indicate],
]

function entriesOf(filter: Prefixes | boolean | undefined): string[] {
  if (!filter || filter === true) return []
  return (Array.isArray(filter) ? filter : filter.split(',')).map(upper)
}

const beginsWithAny = (uuid: string, entries: string[]) =>
  entries.some((entry) => upper(uuid).startsWith(entry))

/** The battery service and advertised services are always included. */
const isAlwaysKept = ({ type, uuid }: Service, advertised: string[]) =>
  type === 'battery' || advertised.includes(upper(uuid))

/** Copies of the services that match, followed by those that are always included; empty if none matches. */
function selectServices(
  services: Pick<Service, 'uuid' | 'characteristics'>[],
  filter: Prefixes | undefined,
  advertised: string[],
): Service[] {
  const entries = entriesOf(filter)
  const all = services.map((service): Service => {
    const type = serviceKind(service.uuid)
    const matches = (type && entries.includes(upper(type))) || beginsWithAny(service.uuid, entries)
    return { ...service, ...(type && { type }), need: matches ? 1 : 0 }
  })
  if (!entries.length) return all
  const matching = all.filter(({ need }) => need)
  if (!matching.length) return []
  return [...matching, ...all.filter((service) => !service.need && isAlwaysKept(service, advertised))]
}

/** Whether a service passes each of the filters that are set. */
function verdicts({ characteristics }: Service, filters: ServiceFilters): boolean[] {
  return ABILITIES.flatMap(([key, isAble]) => {
    if (filters[key] === true) return characteristics.some(isAble)
    const entries = entriesOf(filters[key])
    if (!entries.length) return []
    const first = characteristics.find(({ uuid }) => beginsWithAny(uuid, entries))
    return first !== undefined && isAble(first)
  })
}

/** Filters services. Matching ones come first. `uuids` are the advertised ids in upper case. */
export function serviceFilter(
  services: Pick<Service, 'uuid' | 'characteristics'>[],
  filters: ServiceFilters = {},
  uuids: string[] = [],
): Service[] {
  const passed = selectServices(services, filters.service, uuids).flatMap((service): Service[] => {
    const results = verdicts(service, filters)
    if (!service.characteristics.length) return []
    if (results.includes(false) && !isAlwaysKept(service, uuids)) return []
    return [results.includes(true) ? { ...service, need: 1 } : service]
  })
  return sort(passed, ['need'], ['desc'])
}

/** Repeats a request while the result is empty, as it may be just after connecting. */
async function untilFilled<T>(ask: () => Promise<T[]>, codeWhenEmpty: number): Promise<T[]> {
  for (let tries = 1; ; tries++) {
    const list = await ask()
    if (list.length) return list
    if (tries === MOST_TRIES) throw setError(codeWhenEmpty)
    await sleep(RETRY_DELAY)
  }
}

function characteristicsOf(deviceId: string, serviceId: string): Promise<Characteristic[]> {
  const ask = () =>
    bluetooth.characteristics(deviceId, serviceId).catch((reason: unknown) => {
      if (getError(BLE_CODE.notConnected, reason)) throw reason
      console.warn(`Reading the characteristics of ${serviceId} failed`, reason)
      return []
    })
  return untilFilled(ask, BLE_CODE.noCharacteristic)
}

/**
 * Reads the services of a connected device, with their characteristics. If beginnings of ids are given, filters by
 * them.
 */
export async function device(
  deviceitem: string | { deviceId: string; advertisServiceUUIDs?: string[] },
  filters: Prefixes | ServiceFilters = {},
): Promise<Service[]> {
  const item = typeof deviceitem === 'string' ? { deviceId: deviceitem } : deviceitem
  const { deviceId } = requireIds({ deviceId: item?.deviceId })
  const advertised = entriesOf(item.advertisServiceUUIDs)
  const rules = typeof filters === 'string' || Array.isArray(filters) ? { service: filters } : filters

  const listed = await untilFilled(() => bluetooth.services(deviceId), BLE_CODE.noService)
  const bare = listed.filter(({ isEmpty }) => !isEmpty).map(({ uuid }) => ({ uuid, characteristics: [] }))
  const complete = await Promise.all(
    selectServices(bare, rules.service, advertised).map(async (service) => ({
      ...service,
      characteristics: await characteristicsOf(deviceId, service.uuid),
    })),
  )
  const result = serviceFilter(complete, rules, advertised)
  if (!result.length) throw NO_MATCH
  return result
}
