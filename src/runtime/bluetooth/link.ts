/*
 * Carries out the requests to one connected device, strictly one after another. Each request waits
 * for its turn, finds its characteristic in the cached services, checks that it supports the
 * operation and then calls the driver. Values that are read or notified leave through `onValue`,
 * not as results. The private lookups run within a turn, so they must not call a public request:
 * it would wait for the turn that is waiting for it.
 */
import type { BleCharacteristic, BleService } from '@capacitor-community/bluetooth-le'
import { bytesOf, type Driver } from './driver'
import { BLE_CODE, failure, toFailure } from './failures'
import type { Characteristic, CharacteristicAddress, CharacteristicValue, ListedService } from './types'

/** In ms. Some devices never acknowledge a write, so the next request starts after this time at the latest. */
const WRITE_TIMEOUT = 1000

const sameId = (a: string, b: string) => a.toUpperCase() === b.toUpperCase()

/** One connection to a device, from connect to disconnect. */
export class Link {
  /**
   * Never becomes true again: a new connection needs a new `Link`.
   */
  private isOpen = true
  private known: BleService[] = []
  /**
   * Holds objects out of `known`, compared by identity. This works because a list that isn't empty
   * is never fetched again.
   */
  private readonly subscribed = new Set<BleCharacteristic>()
  /**
   * The end of the queue. It never rejects, or one failed request would block those after it.
   */
  private last: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly driver: Driver,
    private readonly deviceId: string,
    private readonly onValue: (value: CharacteristicValue) => void,
  ) {}

  /**
   * Doesn't disconnect the device. Requests that are still waiting reject when their turn comes,
   * and later values are dropped.
   */
  close(): void {
    this.isOpen = false
  }

  services(): Promise<ListedService[]> {
    return this.inTurn(async () =>
      (await this.discover()).map(({ uuid, characteristics }) => ({
        uuid: uuid.toUpperCase(),
        isEmpty: !characteristics.length,
      })),
    )
  }

  characteristics(serviceId: string): Promise<Characteristic[]> {
    return this.inTurn(async () => {
      const { characteristics } = await this.service(serviceId)
      return characteristics.map(({ uuid, properties }) => {
        // Both kinds of write are listed as one, since `write` picks the fitting kind itself.
        const { read, write, writeWithoutResponse, notify, indicate } = properties
        return {
          uuid: uuid.toUpperCase(),
          properties: { read, write: write || writeWithoutResponse, notify, indicate },
        }
      })
    })
  }

  setNotify(address: CharacteristicAddress, isOn: boolean): Promise<void> {
    const { deviceId, serviceId, characteristicId } = address
    return this.inTurn(async () => {
      const characteristic = await this.characteristic(address, ['notify', 'indicate'])
      // Comes before either call, so that after a failure the characteristic counts as not
      // subscribed, and reads report their values themselves.
      this.subscribed.delete(characteristic)
      if (!isOn) return this.driver.gatt.stopNotifications(deviceId, serviceId, characteristicId)
      await this.driver.gatt.startNotifications(deviceId, serviceId, characteristicId, (value) =>
        this.report(address, value),
      )
      this.subscribed.add(characteristic)
    })
  }

  read(address: CharacteristicAddress): Promise<void> {
    return this.inTurn(async () => {
      const characteristic = await this.characteristic(address, ['read'])
      const value = await this.driver.gatt.read(this.deviceId, address.serviceId, address.characteristicId)
      // With an echo, the notification reports this value already, and listeners would get it
      // twice.
      if (!this.driver.echoesReads || !this.subscribed.has(characteristic)) this.report(address, value)
    })
  }

  write(address: CharacteristicAddress, value: ArrayBuffer): Promise<void> {
    const { deviceId, serviceId, characteristicId } = address
    return this.inTurn(async () => {
      const { properties } = await this.characteristic(address, ['write', 'writeWithoutResponse'])
      // The acknowledged kind is preferred if the device offers both.
      const kind = properties.write ? 'write' : 'writeWithoutResponse'
      const options = { timeout: WRITE_TIMEOUT }
      // The view shares the caller's buffer and is made only now, so changes made to it while the
      // request waited are sent too.
      await this.driver.gatt[kind](deviceId, serviceId, characteristicId, new DataView(value), options)
    })
  }

  rssi(): Promise<number> {
    return this.inTurn(() => this.driver.gatt.readRssi(this.deviceId))
  }

  /** Queues the requests, as a device refuses a second one while it is handling the first. */
  private inTurn<T>(request: () => Promise<T>): Promise<T> {
    const lost = () => failure(BLE_CODE.notConnected, 'the connection is lost')
    // `isOpen` is checked when the turn comes, not at the call. It is checked again after an
    // error, since a connection lost midway should give 10006, whatever the driver's message says.
    const turn = this.last
      .then(() => (this.isOpen ? request() : Promise.reject(lost())))
      .catch((error: unknown) => Promise.reject(this.isOpen ? toFailure(error) : lost()))
    this.last = turn.catch(() => undefined)
    return turn
  }

  /** Reads the device's services. An empty list isn't cached, as the device may still be setting them up. */
  private async discover(): Promise<BleService[]> {
    if (!this.known.length) this.known = await this.driver.gatt.getServices(this.deviceId)
    return this.known
  }

  private async service(serviceId: string): Promise<BleService> {
    const service = (await this.discover()).find(({ uuid }) => sameId(uuid, serviceId))
    if (!service) throw failure(BLE_CODE.noService, `no service ${serviceId}`)
    return service
  }

  /**
   * One of the properties in `anyOf` is enough. The order of the checks decides the code: 10004
   * without the service, 10005 without the characteristic, 10007 if it lacks the ability.
   */
  private async characteristic(
    { serviceId, characteristicId }: CharacteristicAddress,
    anyOf: (keyof BleCharacteristic['properties'])[],
  ): Promise<BleCharacteristic> {
    const { characteristics } = await this.service(serviceId)
    const found = characteristics.find(({ uuid }) => sameId(uuid, characteristicId))
    if (!found) throw failure(BLE_CODE.noCharacteristic, `no characteristic ${characteristicId}`)
    if (anyOf.some((property) => found.properties[property])) return found
    throw failure(BLE_CODE.notPermitted, `${characteristicId} doesn't support ${anyOf[0]}`)
  }

  private report({ serviceId, characteristicId }: CharacteristicAddress, value: DataView): void {
    // A notification may still arrive after `close`.
    if (!this.isOpen) return
    this.onValue({
      deviceId: this.deviceId,
      serviceId: serviceId.toUpperCase(),
      characteristicId: characteristicId.toUpperCase(),
      value: bytesOf(value).buffer,
    })
  }
}
