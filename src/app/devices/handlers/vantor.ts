/** The breathing mask. After a greeting it reports its state, until a measurement is started. */
import * as codec from '@/bluetooth/vantor'
import type { Clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import type { BlueDevice } from '@/store'
import { isBound, slotOf, updateSlot } from '../records'
import { BoundLink, encode, findTarget, SEPARATOR, subscribe, write, type ValueEvent } from './link'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-vatnor-cmd': [flag: string]
    'bluetooth-vantor-device': [device: BlueDevice]
    'bluetooth-vantor-change': [event: ValueEvent]
  }
}

const GREETING_DELAY = 600
const RETRY_DELAY = 600

function getVantorinfo() {
  // This `write` comes from the codec's configuration and hides the imported function of the same
  // name.
  const { notify, write } = codec.config()
  return findTarget(slotOf('vantor'), { notify, write }, 'Vantor设备', 'Vantor')
}

const link = new BoundLink('bluetooth-vantor-error', getVantorinfo, '未连接Vantor设备')

function _listenVantorData(event: ValueEvent): void {
  // A frame that can't be decoded yields no type and is dropped without an event.
  const [frame] = codec.decodeType(event.hex, SEPARATOR) || []
  if (!frame) return
  // Measurement frames, and device frames while no mask is bound, are passed on undecoded.
  if (frame !== 'device' || !isBound('vantor')) return events.emit('bluetooth-vantor-change', event)
  // Keep the slot's `type` and `rssi`: the frame has fields of the same names with other meanings.
  const { type, rssi } = slotOf('vantor')
  // `type` and `rssi` come after the decoded fields so that they win over them.
  updateSlot('vantor', { ...codec.decode(event.hex, SEPARATOR), type, rssi, cmdflag: '00' })
  events.emit('bluetooth-vantor-device', { ...slotOf('vantor') })
}

export function createVantor(clock: Clock) {
  // A retry runs the whole function again after 600 ms: it looks up the target anew, ends if there
  // is none, and otherwise emits the command event once more.
  function send(flag: string, rate?: number): boolean {
    const target = link.connected()
    if (!target) return false
    const value = encode(() => codec.command(flag, rate))
    if (!value) return link.fail('Vantor设置命令错误')
    write(target, value, () => clock.setTimeout(() => send(flag, rate), RETRY_DELAY))
    events.emit('bluetooth-vatnor-cmd', flag)
    return true
  }

  const helloVantor = (rate = 100) => send('00', rate)

  // Returns true as soon as there is a target, before the subscription is settled. The greeting
  // follows 600 ms after a successful subscription; without one, none is sent.
  function _connectVantor(rate = 100): boolean {
    const target = link.connected()
    if (!target) return false
    void subscribe(target).then((isOn) => isOn && clock.setTimeout(() => helloVantor(rate), GREETING_DELAY))
    return true
  }

  return {
    getVantorinfo,
    helloVantor,
    /** `rate` is the number of samples a second: 100, 200 or 500. */
    startVantor: (rate = 100) => send('01', rate),
    stopVantor: (flag = '02') => send(flag),
    _connectVantor,
    _disconnectVantor: () => link.unsubscribe(),
    _listenVantorData,
  }
}
