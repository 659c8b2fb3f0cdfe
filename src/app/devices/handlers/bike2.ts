/** The magnetic bike. It reports by itself, each time a part of its state. */
import * as codec from '@/bluetooth/bike2'
import type { Clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { slotOf } from '../records'
import { BoundLink, encode, findTarget, SEPARATOR, type ValueEvent } from './link'
import { Pacer } from './pacer'

/**
 * Events that pages can listen to: the first follows a command that was handed to the radio, the
 * second each report that could be decoded.
 */
declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-bike-cmd': [flag: string]
    'bluetooth-bike-change': [event: ValueEvent & codec.MagneticBikeRecord & { runstatus?: number }]
  }
}

type Ride = codec.MagneticBikeFields & { runstatus?: number }

/**
 * Only these reports turn the bike's mode into a run status; the other state reports get 0.
 */
const MODE_REPORTS = ['03', '07']
const STATE_REPORTS = [...MODE_REPORTS, '02', '08', '09', '0A']
const [OFF, STARTED, PAUSED] = [0, 1, 2]
const RUN_STATUS = { idle: 0, running: 2, paused: 3, resumed: 5, ended: 6 }

/**
 * Derives the status from the new mode and the record kept so far, since the bike doesn't tell a
 * first start from a resumed one. Modes 1, 2, 1, 0 in a row give 2, 3, 5, 6. A further start
 * report straight after a 5 stays at 5.
 */
function runStatus({ cmdtype, mode }: codec.MagneticBikeRecord, last: Ride): number {
  if (!MODE_REPORTS.includes(cmdtype)) return RUN_STATUS.idle
  if (mode === PAUSED) return RUN_STATUS.paused
  if (mode === STARTED)
    return last.mode === PAUSED || last.runstatus === RUN_STATUS.resumed
      ? RUN_STATUS.resumed
      : RUN_STATUS.running
  // The end is reported once: at a second OFF the last mode is OFF too, which gives idle.
  return mode === OFF && (last.mode === STARTED || last.mode === PAUSED) ? RUN_STATUS.ended : RUN_STATUS.idle
}

function getBike2info() {
  const bike = slotOf('bike')
  if (!bike.deviceId) return '未选择磁控车设备'
  if (bike.services?.length && bike.biketype !== 'bike2') return '不是磁控车'
  const { notify, write } = codec.config()
  return findTarget(bike, { notify, write }, '磁控车')
}

const link = new BoundLink('bluetooth-bike-error', getBike2info, '未连接磁控车')

export function createBike2(clock: Clock) {
  // Reads and commands share one pacer, so they also keep their distance from each other.
  const pacer = new Pacer(clock)
  let _bike2Data: Ride = {}

  /** Reads the settings, and repeats this every `every` ms. Returns false if the request was refused or delayed. */
  function getBike2(every = 0): boolean {
    const target = link.connected()
    const value = encode(() => codec.command('01'))
    // A repeat calls getBike2 again and so looks the bike up anew. Once it is disconnected,
    // connected() reports the error and no new timer is set, which ends the polling.
    if (!target || !value || !pacer.read(target, value, () => getBike2(every), every)) return false
    events.emit('bluetooth-bike-cmd', '01')
    return true
  }

  /** Sets the resistance; 0 pauses, and a negative value stops. Returns undefined if the command is delayed. */
  function setBike2(level = 1, now = false): boolean | undefined {
    const target = link.connected()
    const value = encode(() => codec.command('03', level))
    if (!target || !value) return false
    // The delayed call passes `now`, because the pacer has already reserved its turn.
    if (!pacer.control(target, value, () => setBike2(level, true), now)) return undefined
    events.emit('bluetooth-bike-cmd', '03')
    return true
  }

  async function _connectBike2(): Promise<boolean> {
    // Without this, the first report would be compared with the ride before the connection.
    _bike2Data = {}
    return link.subscribe()
  }

  function _disconnectBike2(): boolean {
    _bike2Data = {}
    return link.unsubscribe()
  }

  function _listenBike2Data(event: ValueEvent): void {
    const answer = codec.decode(event.hex, SEPARATOR)
    if (!answer) return
    if ('errMsg' in answer) return void link.fail(answer.errMsg)
    // This has to come before the merge below, which overwrites the last mode. Reports of other
    // types leave `status` false; they are passed on but not stored.
    const status = STATE_REPORTS.includes(answer.cmdtype) && { runstatus: runStatus(answer, _bike2Data) }
    if (status) _bike2Data = { ..._bike2Data, ...answer, ...status }
    events.emit('bluetooth-bike-change', { ...event, ...answer, ...status })
  }

  return { getBike2info, getBike2, setBike2, _connectBike2, _disconnectBike2, _listenBike2Data }
}
