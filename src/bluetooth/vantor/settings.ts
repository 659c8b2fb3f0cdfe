/** Settings for the analysis, about mask and person. Each value applies until it is replaced by one that isn't empty. */

import { accMul, type Operand } from '@/lib/decimal'
import { empty, lower } from '../ble/utils'

const GAS_DEFAULTS = { gasFactorP1: 0.8198, gasFactorP2: 3.969, gasBase: 0.7 }
const BREATH_DEFAULTS = {
  flowFactorP1: 1.906,
  flowFactorP2: 97.77,
  vo2MBase: -1823.04,
  vo2MFactor1: 27.78,
  vo2MFactor2: 407.13,
  vo2FBase: -1906.19,
  vo2FFactor1: 23.48,
  vo2FFactor2: 368.13,
}

type Values<Defaults> = Record<keyof Defaults, Operand>
type Given<Fields> = { [Name in keyof Fields]?: Fields[Name] | null }

/** A mask's calibration record from the server. */
export type DeviceStandard = Given<Values<typeof GAS_DEFAULTS & typeof BREATH_DEFAULTS>>
/** The person. Any `sex` except "M" counts as female; `weight` is in kg. */
export type Person = Given<{ sex: string; weight: Operand }>
/** The target range of oxygen uptake in a training, and for how long. */
export type TrainPlan = Given<{ targetMinute: number; exerciseLoadMin: number; exerciseLoadMax: number }>

export const DATA_SEX_MALE = 'M'
export const [SENSOR_BRAND_CONSENSIC, SENSOR_BRAND_HONEYWELL] = [0, 1]
export const [SENSOR_DIRECTION_ONE, SENSOR_DIRECTION_TWO] = [1, 2]
/** mL/min */
const DEFAULT_MAX_FLOW = 50000

/** Brand, direction and range (in L/min) of each sensor, by its code. */
const SENSORS = new Map([
  ['f0', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_TWO, 10]],
  ['f1', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_TWO, 50]],
  ['f2', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_TWO, 100]],
  ['f3', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_TWO, 150]],
  ['f4', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_TWO, 200]],
  ['fb', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_ONE, 200]],
  ['fc', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_ONE, 150]],
  ['fd', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_ONE, 100]],
  ['fe', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_ONE, 50]],
  ['ff', [SENSOR_BRAND_CONSENSIC, SENSOR_DIRECTION_ONE, 10]],
  ['e1', [SENSOR_BRAND_HONEYWELL, SENSOR_DIRECTION_TWO, 200]],
])

export const gasCalibration: Values<typeof GAS_DEFAULTS> = { ...GAS_DEFAULTS }
export const breathCalibration: Values<typeof BREATH_DEFAULTS> = { ...BREATH_DEFAULTS }
export const person: { sex: string; weight: Operand } = { sex: DATA_SEX_MALE, weight: 54 }
export const training = { exerciseLoadMin: 9, exerciseLoadMax: 50, targetSeconds: 120 }
export const sensor = {
  curSensorBrand: SENSOR_BRAND_CONSENSIC,
  curSensorDirection: SENSOR_DIRECTION_TWO,
  curSensorMaxRange: DEFAULT_MAX_FLOW,
}

export function adopt<Fields extends object>(current: Fields, given: Given<NoInfer<Fields>> | null): void {
  for (const name in current) {
    const value = given?.[name]
    if (value != null && !empty(value)) current[name] = value
  }
}

export function setSensorType(code: string | null): void {
  const row = SENSORS.get(lower(code))
  if (!row) return
  const [brand, direction, range] = row
  sensor.curSensorBrand = brand
  sensor.curSensorDirection = direction
  sensor.curSensorMaxRange = range * 1000
}

/** Sets a training's targets. If they are incomplete or invalid, the earlier ones still apply. */
export function setTraining(plan: TrainPlan | null): void {
  const { targetMinute, exerciseLoadMin, exerciseLoadMax } = plan ?? {}
  if (!targetMinute || !exerciseLoadMin || !exerciseLoadMax) return
  if (targetMinute < 0 || exerciseLoadMax < exerciseLoadMin) return
  Object.assign(training, { exerciseLoadMin, exerciseLoadMax, targetSeconds: accMul(targetMinute, 60) })
}
