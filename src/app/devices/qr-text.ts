/** Creates the text of a device's QR code. Like on printed codes, its values aren't URL-encoded. */
import { formatMAC, getParamFromUrl } from '@/bluetooth/ble/names'
import { defined } from '@/bluetooth/frames'
import { $base } from '@/config/base'
import type { BlueDevice } from '@/store'
import { macTail } from './kinds'

/** The text of a device's QR code; '' if it has no name. */
export function setQCode({ mac, mac1, name, dt, type, sn }: BlueDevice, base = $base.deviceCodeUrl): string {
  if (!name && !dt) return ''
  const digits = formatMAC(mac || mac1, '')
  const address = digits ? `?${mac ? 'mac' : 'mac1'}=${digits}` : ''
  const fields = [name ? `name=${name}` : `dt=${dt}`, type && `type=${type}`, sn && `sn=${sn}`]
  return [base + address, ...fields].filter(Boolean).join('&')
}

export function getQCode(text = ''): BlueDevice {
  const read = (key: string) => getParamFromUrl(text, key) || undefined
  const addressKey = read('mac') ? 'mac' : 'mac1'
  const address = formatMAC(read(addressKey)) || undefined
  const model = read('dt')
  const name = read('name') ?? (model && address ? `${model}-${macTail(address)}` : model)
  return defined({ [addressKey]: address, name, type: read('type'), sn: read('sn') })
}
