import { sleep } from '@/lib/time/small'
import {
  bluetooth,
  type BleSuccess,
  type CharacteristicAddress,
  type ConnectionState,
  type FoundDevice,
  type ListedService,
} from '@/runtime/bluetooth'
import { device as phone } from '@/runtime/device'
import { ab2hex } from './ble/bytes'

export interface FollowedDevice {
  deviceId?: string
  serviceId?: string
  characteristicsNotify?: string
  characteristicsWrite?: string
}

const NAME_PREFIX = 'SW'
/** In bytes. The longest write that every device accepts. */
const SEGMENT_SIZE = 20

function logged<T>(label: string, work: Promise<T>): Promise<T> {
  return work.catch((reason: unknown) => {
    console.warn(label, reason)
    throw reason
  })
}

/**
 * Follows one device: `init`, `searchDevices`, `connect`, `getServices`, `getCharacteristics`, `startNotify`, then
 * `receiveData` and `sendData`. Its listeners get the events of every device.
 */
export class Bluetooth {
  device: FollowedDevice = {}
  connected = false

  init(): Promise<BleSuccess> {
    return logged('初始化失败：', bluetooth.openAdapter())
  }

  closeBluetoothAdapter(): Promise<BleSuccess> {
    return bluetooth.closeAdapter()
  }

  /** Resolves with the first group of found devices that begins with one of the app's. */
  async searchDevices(): Promise<FoundDevice[]> {
    await logged('搜索蓝牙设备失败：', bluetooth.startDiscovery())
    return new Promise((resolve) => {
      const stopListening = bluetooth.onDeviceFound(({ devices }) => {
        if (!devices[0]?.name.startsWith(NAME_PREFIX)) return
        stopListening()
        resolve(devices)
      })
    })
  }

  async stopSearchDevices(): Promise<string> {
    await logged('停止搜索蓝牙设备失败：', bluetooth.stopDiscovery())
    return '停止搜索蓝牙设备'
  }

  async connect(deviceId: string): Promise<BleSuccess> {
    try {
      const result = await logged('蓝牙连接失败：', bluetooth.connect(deviceId))
      this.device.deviceId = deviceId
      this.connected = true
      return result
    } finally {
      this.stopSearchDevices().catch(() => undefined)
    }
  }

  async disconnect(): Promise<void> {
    if (!this.connected) return
    await bluetooth.disconnect(this.device.deviceId ?? '')
    this.connected = false
    this.device = {}
  }

  /** Resolves with the first change of the connection. After that, `connected` is kept up to date. */
  listenBLEStateChange(): Promise<ConnectionState> {
    return new Promise((resolve, reject) => {
      bluetooth.onConnectionChange((state) => {
        this.connected = state.connected
        if (state.connected) resolve(state)
        else reject(state)
      })
    })
  }

  async getServices(): Promise<ListedService[]> {
    const services = await logged('获取服务失败：', bluetooth.services(this.device.deviceId ?? ''))
    // On Android, the list contains another standard service before the device's own.
    this.device.serviceId = services[phone.facts().osName === 'android' ? 2 : 1]?.uuid
    return services
  }

  async getCharacteristics(): Promise<FollowedDevice> {
    const { deviceId, serviceId } = this.address()
    const characteristics = await logged('获取特征值失败：', bluetooth.characteristics(deviceId, serviceId))
    for (const { uuid, properties } of characteristics) {
      if (properties.notify) this.device.characteristicsNotify = uuid
      if (properties.write) this.device.characteristicsWrite = uuid
    }
    return this.device
  }

  async startNotify(): Promise<FollowedDevice> {
    await logged(
      '开启notify失败：',
      bluetooth.setNotify(this.address(this.device.characteristicsNotify), true),
    )
    this.listenBLEStateChange().catch(() => undefined)
    return this.device
  }

  /** Resolves with the first value received, in hexadecimal. Later ones are only logged. */
  receiveData(): Promise<string> {
    return new Promise((resolve) => {
      bluetooth.onValue(({ value }) => {
        const hex = this.ab2hex(value)
        console.debug('蓝牙上传的数据:', hex)
        resolve(hex)
      })
    })
  }

  async sendData(bytes: ArrayBuffer | ArrayLike<number>): Promise<void> {
    const data = bytes instanceof ArrayBuffer ? new Uint8Array(bytes) : Uint8Array.from(bytes)
    if (!this.connected) throw '蓝牙未连接'
    for (let start = 0; start < data.length; start += SEGMENT_SIZE) {
      if (!this.connected) throw '蓝牙未连接'
      const number = start / SEGMENT_SIZE + 1
      const segment = data.slice(start, start + SEGMENT_SIZE).buffer
      const address = this.address(this.device.characteristicsWrite)
      await logged(`第 ${number} 段数据写入失败`, bluetooth.write(address, segment))
      console.debug(`第 ${number} 段数据写入成功`)
    }
    console.debug('所有数据写入完成')
  }

  /** Reads the signal strength once, in dBm. */
  listenRSSI(deviceId: string): Promise<number> {
    return logged('获取 RSSI 失败：', bluetooth.rssi(deviceId))
  }

  ab2hex(buffer: ArrayBuffer): string {
    return ab2hex(buffer).toUpperCase()
  }

  delay(ms: number): Promise<void> {
    return sleep(ms)
  }

  private address(characteristicId = ''): CharacteristicAddress {
    const { deviceId = '', serviceId = '' } = this.device
    return { deviceId, serviceId, characteristicId }
  }
}
