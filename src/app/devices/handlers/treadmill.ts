/** The treadmill. It only reports when asked, so it is polled while connected. */
import * as codec from '@/bluetooth/treadmill'
import type { Clock, Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { isBound, slotOf, updateSlot } from '../records'
import { BoundLink, encode, findTarget, SEPARATOR, type ValueEvent } from './link'
import { Pacer } from './pacer'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'bluetooth-treadmill-cmd': [flag: string]
    'bluetooth-treadmill-change': [event: ValueEvent & codec.TreadmillRecord & { runstatus?: number }]
  }
}

/**
 * The last run is kept together with its derived `runstatus`, because the next record can only be
 * rated by comparing it with this one.
 */
type Run = codec.TreadmillRun & { runstatus: number }

const FIRST_READ_DELAY = 1000
const POLL_INTERVAL = 1000
const [STOPPED, RUNNING, PAUSED] = [0, 1, 2]
/** The machine's states. During a countdown the belt stands still, although `time` is already running. */
const RUN_STATUS = { idle: 0, starting: 1, running: 2, paused: 3, resuming: 4, resumed: 5, ended: 6 }

/**
 * Either value above zero shows that the belt has already moved in this run, which tells a
 * countdown after a pause from one at the start.
 */
const hasProgress = ({ distance, calories }: codec.TreadmillRun) => distance > 0 || calories > 0

/**
 * Derives the state from the machine's own status and the previous record. A run with one pause
 * gives 1 in the countdown, 2 while running, 3 when paused, 4 in the second countdown, 5 once
 * running again, then 6 and 0 after the stop.
 */
function runStatus(run: codec.TreadmillRun, last?: Run): number {
  if (run.status === PAUSED) return RUN_STATUS.paused
  if (run.status === RUNNING) {
    const wasResuming = last?.status === STOPPED && hasProgress(last)
    // Once resumed, the run stays at 5: the previous record is then a running one, so only its
    // `runstatus` still tells that there was a pause.
    return wasResuming || last?.runstatus === RUN_STATUS.resumed ? RUN_STATUS.resumed : RUN_STATUS.running
  }
  if (run.status !== STOPPED) return RUN_STATUS.idle
  if (run.time > 0)
    return last?.status === PAUSED || hasProgress(run) ? RUN_STATUS.resuming : RUN_STATUS.starting
  // The end is reported by a single record. The next one finds a stopped predecessor and gives
  // idle, as does a countdown that stops before the belt runs.
  return last?.status === RUNNING || last?.status === PAUSED ? RUN_STATUS.ended : RUN_STATUS.idle
}

function getTreadmillinfo() {
  const { notify, write } = codec.config()
  return findTarget(slotOf('treadmill'), { notify, write }, '跑步机')
}

const link = new BoundLink('bluetooth-treadmill-error', getTreadmillinfo, '未连接跑步机')

export function createTreadmill(clock: Clock) {
  const pacer = new Pacer(clock)
  let _treadmillData: Run | undefined
  let firstRead: Timer | undefined

  /**
   * Reads the limits ("00") or the state ("01"), and repeats this every `every` ms. Returns false if refused or
   * delayed.
   */
  function getTreadmill(flag = '01', every = 0): boolean {
    const target = link.connected()
    if (!target) return false
    const value = encode(() => codec.command(flag))
    if (!value) return link.fail('跑步机获取命令错误')
    // A delayed read goes through this function again, so it looks up the target anew. Only "01"
    // passes on its interval; the limits are never polled.
    if (!pacer.read(target, value, () => getTreadmill(flag, every), flag === '01' ? every : 0)) return false
    events.emit('bluetooth-treadmill-cmd', flag)
    return true
  }

  /** Sets the speed in km/h; 0 pauses and -1 stops. Returns undefined if the command is delayed. */
  function setTreadmill(speed = 0, incline = 0, now = false): boolean | undefined {
    const target = link.connected()
    if (!target) return false
    const value = encode(() => codec.command('03', speed, incline))
    if (!value) return link.fail('跑步机设置命令错误')
    // The delayed call passes `now` as true. The command event is emitted only by the call that
    // gets through, and undefined tells a delay from a refusal.
    if (!pacer.control(target, value, () => setTreadmill(speed, incline, true), now)) return undefined
    events.emit('bluetooth-treadmill-cmd', '03')
    return true
  }

  async function _connectTreadmill(): Promise<boolean> {
    if (!link.subscribe()) return false
    // A record from an earlier connection would distort the first status, for example by reporting
    // a fresh run as resumed.
    _treadmillData = undefined
    firstRead = clock.setTimeout(() => {
      getTreadmill('00')
      getTreadmill('01', POLL_INTERVAL)
    }, FIRST_READ_DELAY)
    return true
  }

  function _disconnectTreadmill(): boolean {
    _treadmillData = undefined
    // Without this, disconnecting within the first second would still let the timer request the
    // limits and start polling.
    clock.clearTimeout(firstRead)
    pacer.cancelRead()
    return link.unsubscribe()
  }

  function _listenTreadmillData(event: ValueEvent): void {
    const answer = codec.decode(event.hex, SEPARATOR)
    if (!answer) return
    if ('errMsg' in answer) return void link.fail(answer.errMsg)
    // The limits are stored only for a bound treadmill, but the change event below goes out either
    // way.
    if (answer.cmdstr === '获取设备信息' && isBound('treadmill')) {
      const { maxSpeed, minSpeed, maxIncline, minIncline } = answer
      updateSlot('treadmill', { maxSpeed, minSpeed, maxIncline, minIncline })
    }
    const run = answer.cmdstr === '获取运行信息' && {
      ...answer,
      runstatus: runStatus(answer, _treadmillData),
    }
    // Must follow the `runStatus` call, which needs the previous run. Other answers leave the
    // stored run as it is.
    if (run) _treadmillData = run
    events.emit('bluetooth-treadmill-change', { ...event, ...(run || answer) })
  }

  return {
    getTreadmillinfo,
    getTreadmill,
    setTreadmill,
    _connectTreadmill,
    _disconnectTreadmill,
    _listenTreadmillData,
  }
}
