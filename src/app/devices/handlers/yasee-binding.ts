/** Finds, binds and connects the analyser. */
import { formatMAC, getParamFromUrl } from '@/bluetooth/ble/names'
import type { BlueDevice } from '@/store'
import { getDeviceitem, getDeviceType, getIndex } from '../identity'
import { macTail } from '../kinds'
import type { Links } from '../links'
import { isBound, remember, setSlot, slotOf } from '../records'
import type { Scanner } from '../scanner'
import { bindByMac } from './by-mac'

/** An analyser found by a scan. `bindable` is true if it is the bound one. */
type FoundAnalyser = BlueDevice & { bindable: boolean }

function fromText(text: string): BlueDevice {
  if (formatMAC(text)) return { mac: text }
  const mac = formatMAC(getParamFromUrl(text, 'mac')) || ''
  const model = getParamFromUrl(text, 'dt')
  return model ? { mac, name: `${model}-${macTail(mac)}` } : { mac }
}

/** Binds an analyser, given its MAC address, the text of its QR code or a record. */
function bindYasee(input?: string | BlueDevice): boolean {
  return bindByMac('yasee', typeof input === 'string' ? fromText(input) : input)
}

export function createYaseeBinding(scanner: Scanner, links: Links) {
  function startYasee(onFound?: (item: FoundAnalyser) => void): Promise<never> {
    return scanner.start({ interval: 1 }, (device: BlueDevice) => {
      const { name, deviceId, RSSI, advertisDatas } = device
      if (!name || !advertisDatas || getDeviceType(device) !== 'yasee') return
      // On iPhones, device ids aren't MAC addresses, so use the one that the device advertises.
      const found = getDeviceitem({ name, deviceId, rssi: RSSI, type: 'yasee', mac: device.mac })
      const item = { ...found, bindable: Boolean(found.mac) && found.mac === slotOf('yasee').mac }
      if (item.bindable) setSlot('yasee', item)
      remember(item)
      onFound?.(item)
    })
  }

  async function stopYasee(): Promise<BlueDevice> {
    void links.stop()
    const bound = slotOf('yasee')
    if (isBound('yasee')) await links.disconnect(bound)
    return bound
  }

  async function connectYasee(device: BlueDevice): Promise<BlueDevice> {
    if (getDeviceType(device) !== 'yasee') throw '不是雅斯测试仪'
    if (!getIndex(slotOf('yasee'), device)) stopYasee().catch(() => undefined)
    const key = device.mac || device.name
    if (device.deviceId) await links.connect(device.deviceId, true)
    else if (key) await links.connectName(key, true)
    else throw '无法连接测试仪'
    return device
  }

  return { startYasee, stopYasee, connectYasee, bindYasee }
}
