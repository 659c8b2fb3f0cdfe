/** The urine and blood analyser: its commands, replies and reference ranges. */
import * as codec from '@/bluetooth/yasee'
import { child } from '@/lib/rows'
import type { Clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { isBound, slotOf, updateSlot } from '../records'
import { BoundLink, encode, findTarget, SEPARATOR, write, type ValueEvent } from './link'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-yasee-cmd': [cmd: string]
    'bluetooth-yasee-change': [event: ValueEvent & codec.YaseeRecord]
  }
}

const SWITCH_ON_DELAY = 1000
const BROADCAST_DELAY = 500
const RETRY_DELAY = 700
const [BATTERY, SWITCH_ON, SWITCH_OFF, SELF_TEST] = ['20', '81', '82', '0A']
const [ALL_UNITS, URINE_UNIT] = ['FF', '03']

const getYaseeinfo = () => findTarget(slotOf('yasee'), codec.config(), '雅斯测试仪')

const link = new BoundLink('bluetooth-yasee-error', getYaseeinfo, '未连接雅斯测试仪')

function changesOf({ cmd, cmdstr, flag, deviceID, battery = 0 }: codec.YaseeRecord, urine = 0) {
  // If another unit reports its battery, the urine unit has been unplugged.
  if (cmd === BATTERY && flag === '电量') return { battery, urine: deviceID === URINE_UNIT ? urine : 0 }
  if (cmd === SWITCH_ON && cmdstr === '尿液开机') return { urine: urine || 1 }
  if (cmd === SELF_TEST && cmdstr === '尿液自检完成') return { urine: 2 }
  return cmd === SWITCH_OFF && cmdstr === '尿液关机' ? { urine: 0 } : {}
}

function _listenYaseeData(event: ValueEvent): void {
  const answer = codec.decode(event.hex, SEPARATOR)
  if (!answer) return
  if (isBound('yasee')) updateSlot('yasee', changesOf(answer, slotOf('yasee').urine))
  events.emit('bluetooth-yasee-change', { ...event, ...answer })
}

/** Rates the fourteen items of a urine test. With `keys`, a comma list, each item only has these fields. */
function parseUrineData(data: object = {}, keys = ''): object {
  if (!Object.keys(data).length) return data
  const results = Object.entries(codec.parseUrineResult(data)).map(([item, result]) => [
    item,
    keys && typeof result === 'object' ? child(result, keys) : result,
  ])
  return { ...data, ...Object.fromEntries(results) }
}

/** The reference ranges of a value, or of all values for an empty key. `sex` is 1 for female. */
function getYaseeInterval(key = 'fpg', sex = 0) {
  return codec.getDataInterval(key === 'ua' ? `${sex === 1 ? 'woman' : 'man'}ua` : key)
}

export function createYasee(clock: Clock) {
  /** Sends a command. All arguments are two-digit hexadecimal texts. */
  function commandYasee(cmd = BATTERY, deviceID = ALL_UNITS, data: string[] = []): boolean {
    const frameFor = (unit: string) => encode(() => codec.command(cmd, unit, data))
    const target = link.connected()
    const value = frameFor(deviceID)
    if (!target || !value) return false
    write(target, value, () => clock.setTimeout(() => commandYasee(cmd, deviceID, data), RETRY_DELAY))
    events.emit('bluetooth-yasee-cmd', cmd)
    const broadcast = cmd === SWITCH_ON && deviceID !== ALL_UNITS && frameFor(ALL_UNITS)
    if (broadcast) clock.setTimeout(() => write(target, broadcast), BROADCAST_DELAY)
    return true
  }

  async function _connectYasee(): Promise<boolean> {
    if (!link.subscribe()) return false
    clock.setTimeout(() => commandYasee(SWITCH_ON, URINE_UNIT), SWITCH_ON_DELAY)
    return true
  }

  return {
    getYaseeinfo,
    commandYasee,
    parseUrineData,
    getYaseeInterval,
    _connectYasee,
    _disconnectYasee: () => link.unsubscribe(),
    _listenYaseeData,
  }
}
