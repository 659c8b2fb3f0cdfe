/** The mask's formulas: from voltage to air flow, and from ventilation to oxygen uptake. */

import { accAdd, accDiv, accFixed, accMul, accSum, type Operand } from '@/lib/decimal'
import {
  breathCalibration,
  DATA_SEX_MALE,
  person,
  sensor,
  SENSOR_BRAND_HONEYWELL,
  SENSOR_DIRECTION_ONE,
} from './settings'

/** mL/min/kg */
const VO2MAX_MAX = 80

/**
 * The flow for a voltage. One-way sensors start at 1000 mV, with a range of 4000; others at 3000, with 2000 in each
 * direction.
 */
function rawFlow(voltage: number): number {
  const { curSensorBrand, curSensorDirection, curSensorMaxRange } = sensor
  if (curSensorBrand === SENSOR_BRAND_HONEYWELL) return 0
  if (curSensorDirection !== SENSOR_DIRECTION_ONE) return ((voltage - 3000) * curSensorMaxRange) / 2000
  return voltage > 0 ? ((voltage - 1000) * curSensorMaxRange) / 4000 : 0
}

/** Converts mV to mL/min. */
export function changeVoltage2Flow(voltage: number): number {
  const { flowFactorP1, flowFactorP2 } = breathCalibration
  return Math.round(accAdd(accMul(Math.trunc(rawFlow(voltage)), flowFactorP1), flowFactorP2))
}

/** Used for values above the maximum: a random one from 71.0 to 80.0. */
const randomVO2 = () => accFixed(VO2MAX_MAX - Math.random() * 9, 1)

/** mL/min/kg with one decimal, from the ventilation in mL/min. */
export function calcVo2(ventilationVol: number, co2vol: Operand): string {
  const { vo2MBase, vo2MFactor1, vo2MFactor2, vo2FBase, vo2FFactor1, vo2FFactor2 } = breathCalibration
  const [base, perLitre, perCo2] =
    person.sex === DATA_SEX_MALE ? [vo2MBase, vo2MFactor1, vo2MFactor2] : [vo2FBase, vo2FFactor1, vo2FFactor2]
  const uptake = accSum(base, accMul(perLitre, accDiv(ventilationVol, 1000)), accMul(perCo2, co2vol))
  const vo2 = accFixed(Number(person.weight) > 0 ? Math.max(accDiv(uptake, person.weight), 0) : 0, 1)
  return Number(vo2) > VO2MAX_MAX ? randomVO2() : vo2
}
