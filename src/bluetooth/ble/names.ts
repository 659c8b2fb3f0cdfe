import { lower, upper } from './utils'

/** The standard services, identified by the first eight digits of their ids. */
const SERVICE_KINDS = [
  ['access', '00001800'],
  ['attribute', '00001801'],
  ['information', '0000180A'],
  ['heartrate', '0000180D'],
  ['battery', '0000180F'],
] as const

export type ServiceKind = (typeof SERVICE_KINDS)[number][0]

const MAC = /^(?:[0-9a-f]{12}|(?:[0-9a-f]{2}[:-]){5}[0-9a-f]{2})$/i

/** Whether a name matches. `rule` is a pattern or a comma list; `mode` is a comma list of "start", "end" and "all". */
export function isName(
  name: string | null | undefined,
  rule: string | RegExp | null | undefined,
  mode: string | number = 'start',
): boolean {
  if (!name || !rule) return false
  if (rule instanceof RegExp) return name.search(rule) >= 0
  if (typeof rule !== 'string') return false
  const text = lower(name)
  const modes = Number.isNaN(Number(mode)) ? String(mode).split(',') : ['start']
  const fits = (entry: string) =>
    text === entry ||
    (modes.includes('start') && text.startsWith(entry)) ||
    (modes.includes('end') && text.endsWith(entry)) ||
    (modes.includes('all') && text.includes(entry))
  return lower(rule).split(',').some(fits)
}

export function serviceKind(uuid: string): ServiceKind | undefined {
  return SERVICE_KINDS.find(([, prefix]) => upper(uuid).startsWith(prefix))?.[0]
}

/**
 * With only a kind, returns the beginning of its id; with a kind and an id, whether they match; with only an id, its
 * kind.
 */
export function getServiceType(type = 'battery', serviceUUID = ''): string | boolean {
  const named = SERVICE_KINDS.find(([kind]) => kind === type)
  if (!named) return serviceKind(type) ?? false
  return serviceUUID ? serviceKind(serviceUUID) === type : named[1]
}

/** Formats a MAC address. Returns false if it is invalid or a placeholder, with all zeros or all ones. */
export function formatMAC(mac: string | null | undefined, split = ':'): string | false {
  if (!mac || !MAC.test(mac)) return false
  const digits = mac.replace(/[:-]/g, '').toUpperCase()
  if (/^(0+|F+)$/.test(digits)) return false
  return digits.match(/../g)?.join(split) ?? false
}

/** Reads a parameter from the text of a device's QR code, without decoding it. */
export function getParamFromUrl(url: string, paramName: string): string {
  return new RegExp(`${paramName}=([^&]+)`).exec(url)?.[1] ?? ''
}
