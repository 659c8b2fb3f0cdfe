/** Analyses breathing from message to message, and summarises the last minute once a second. */

import { accDiv, type Operand } from '@/lib/decimal'
import { empty } from '../ble/utils'
import { bigEndian, toHex } from '../frames'
import { adopt, breathCalibration, person, setSensorType, setTraining, training } from './settings'
import type { DeviceStandard, Person, TrainPlan } from './settings'
import { calcVo2, changeVoltage2Flow } from './uptake'

/** The values kept from one message to the next. */
interface Carried {
  /** The number of valid breaths. */
  inTimes: number
  /** The volume of the current or last breath, in mL. */
  tidalVol: number
  /** The number of values received. */
  totalTimes: number
  /** For each value of the last minute, 1 if a valid breath ended there. */
  inFlagList: number[]
  /** For each value of the last minute, the volume inhaled in mL. */
  inhaleList: number[]
  vo2max: string | 0
}

interface HitInfo {
  /** How many seconds the oxygen uptake was in the target range. */
  hitSeconds: number
  /** In percent of the target time; may be more than 100. */
  hitRate: number
}

/** The result. `respRate`, `ventilationVol` and `vo2` are 0, except once a second. */
interface Resp extends Carried {
  /** The last value, in mV. */
  curVlotage: number
  /** mL/min */
  instantFlow: number
  respRate: number
  /** mL/min */
  ventilationVol: number
  co2vol: Operand
  vo2: string | 0
  hitInfo?: HitInfo
}

export interface BreatheRecord extends Resp {
  decode: 'breathe'
  /** The number of the message, from 0 to 4095. */
  num: number
  breathe: string
  /** A line for each value: mV, flow, number of breaths, whether inhaling, whether an inhalation has just ended. */
  breathRecords: string[]
  /** A line for each second: ventilation, tidal volume, VO2, highest VO2, breaths a minute. */
  respRecords: string[]
}

interface Conditions {
  sensorType: string | null
  co2vol: Operand
  user: Person | null
  deviceStandard: DeviceStandard | null
  deviceType: string
  trainPlanParam: TrainPlan | null
}

/** The number of values in a second, whatever rate was requested. */
const DEVICE_SAMPLE_RESP = 100
const READINGS_PER_FRAME = 9
const INHALE_START_THESHOLD = 0.3
const INHALE_END_THESHOLD = 0.05
/** In mL. Smaller inhalations are ignored as disturbances. */
const INHALE_END_TIDAL_THESHOLD = 15
const RESP_RATE_AVG_LAST_SECONDS = 60
const WINDOW = DEVICE_SAMPLE_RESP * RESP_RATE_AVG_LAST_SECONDS
const READINGS_PER_MINUTE = DEVICE_SAMPLE_RESP * 60
const SHORTEST_WINDOW_MINUTES = 0.1

const newBreathRecord = (): Carried & HitInfo => ({
  inTimes: 0,
  tidalVol: 0,
  totalTimes: 0,
  inFlagList: [],
  inhaleList: [],
  vo2max: 0,
  hitSeconds: 0,
  hitRate: 0,
})

let breathRecord = newBreathRecord()
let isInhale = false
let isInhaleEnd = false

export function clearBreathRecord(): void {
  breathRecord = newBreathRecord()
}

function carriedOf({ inTimes, tidalVol, totalTimes, inFlagList, inhaleList, vo2max }: Carried): Carried {
  return { inTimes, tidalVol, totalTimes, inFlagList, inhaleList, vo2max }
}

function initResp(co2vol: Operand): Resp {
  return {
    ...carriedOf(breathRecord),
    curVlotage: 0,
    instantFlow: 0,
    respRate: 0,
    ventilationVol: 0,
    co2vol,
    vo2: 0,
  }
}

/** Reads the values in mV. Other types of device don't send any. */
function parserFlow(bytes: number[], deviceType: string): number[] {
  if (deviceType !== '00' && deviceType !== 'ff') return []
  const view = new DataView(Uint8Array.from(bytes).buffer, 2)
  return Array.from({ length: READINGS_PER_FRAME }, (_, index) => view.getInt16(index * 2))
}

/** Whether an inhalation begins with this value. */
function detectInhale(volume: number): boolean {
  isInhaleEnd = isInhale && volume < INHALE_END_THESHOLD
  const starts = !isInhale && volume > INHALE_START_THESHOLD
  if (isInhaleEnd || starts) isInhale = starts
  return starts
}

function handleData(resp: Resp, voltage: number): void {
  const flow = changeVoltage2Flow(voltage)
  const volume = Math.round(flow / READINGS_PER_MINUTE)
  if (detectInhale(volume)) resp.tidalVol = 0
  else if (isInhale) resp.tidalVol += volume

  const endsBreath = isInhaleEnd && resp.tidalVol >= INHALE_END_TIDAL_THESHOLD
  if (endsBreath) resp.inTimes++
  else if (isInhaleEnd) resp.tidalVol = 0

  resp.curVlotage = voltage
  resp.instantFlow = isInhale ? flow : 0
  resp.inFlagList.push(endsBreath ? 1 : 0)
  resp.inhaleList.push(isInhale ? volume : 0)
  resp.totalTimes++
}

function calcVo2max(resp: Resp): void {
  resp.vo2 = calcVo2(resp.ventilationVol, resp.co2vol)
  if (Number(resp.vo2) > Number(resp.vo2max)) resp.vo2max = resp.vo2
}

function calcHitRate(resp: Resp): void {
  const hits = (resp.hitInfo ??= { hitSeconds: breathRecord.hitSeconds, hitRate: breathRecord.hitRate })
  const vo2 = Number(resp.vo2)
  if (vo2 < training.exerciseLoadMin || vo2 > training.exerciseLoadMax) return
  hits.hitSeconds++
  hits.hitRate = Math.floor(accDiv(hits.hitSeconds * 100, training.targetSeconds))
}

/** Calculates the averages. Returns false while there are too few values. */
function calcLatestAvg(resp: Resp, isTraining: boolean): boolean {
  const minutes = Math.min(resp.inFlagList.length, WINDOW) / READINGS_PER_MINUTE
  if (minutes < SHORTEST_WINDOW_MINUTES) return false
  const perMinute = (list: number[]) =>
    Math.round(list.slice(-WINDOW).reduce((sum, entry) => sum + entry) / minutes)
  resp.respRate = perMinute(resp.inFlagList)
  resp.ventilationVol = perMinute(resp.inhaleList)
  calcVo2max(resp)
  if (isTraining) calcHitRate(resp)
  return true
}

const saveBreathData = (resp: Resp) =>
  [resp.curVlotage, resp.instantFlow.toFixed(1), resp.inTimes, isInhale, isInhaleEnd].join(',')

const saveRespData = (resp: Resp) =>
  [resp.ventilationVol, resp.tidalVol.toFixed(1), resp.vo2, resp.vo2max, resp.respRate].join(',')

export function decodeBreathe(bytes: number[], conditions: Conditions): BreatheRecord {
  adopt(person, conditions.user)
  adopt(breathCalibration, conditions.deviceStandard)
  setSensorType(conditions.sensorType)
  setTraining(conditions.trainPlanParam)
  const isTraining = !empty(conditions.trainPlanParam)

  const resp = initResp(conditions.co2vol)
  const breathRecords: string[] = []
  const respRecords: string[] = []
  for (const voltage of parserFlow(bytes, conditions.deviceType)) {
    try {
      handleData(resp, voltage)
      const endsSecond = resp.totalTimes % DEVICE_SAMPLE_RESP === 0
      if (endsSecond && calcLatestAvg(resp, isTraining)) respRecords.push(saveRespData(resp))
      breathRecords.push(saveBreathData(resp))
    } catch (error) {
      console.error('handleData =>', error)
    }
  }
  for (const list of [resp.inFlagList, resp.inhaleList]) list.splice(0, list.length - WINDOW)
  Object.assign(breathRecord, carriedOf(resp), resp.hitInfo)

  const num = bigEndian(bytes, 0) & 0xfff
  return { decode: 'breathe', num, breathe: toHex(bytes.slice(2)), ...resp, breathRecords, respRecords }
}
