import { accAdd, accDiv, accFixed, accMul } from '@/lib/decimal'
import { bigEndian } from '../frames'
import { adopt, gasCalibration, type DeviceStandard } from './settings'

/** Texts with 2, 2 and 1 decimals. */
export interface Environment {
  temperatrue: string
  humidity: string
  pressure: string
}

/** A gas record. Its own environment values are the averages of both sensors. */
export interface GasEnvRecord extends Environment {
  decode: 'gasenv'
  num: number
  env1: Environment
  env2: Environment
  /** A line for each sensor: pressure, temperature, humidity. */
  pressRecords: string[]
  co2: number
  /** The calibrated value as a text with 2 decimals, or the original number if it isn't above `gasBase`. */
  co2vol: string | number
}

function parseEnvironment(bytes: number[], at: number): Environment {
  return {
    temperatrue: accFixed(bigEndian(bytes, at) / 100, 2),
    humidity: accFixed(bigEndian(bytes, at + 2) / 100, 2),
    pressure: accFixed(bigEndian(bytes, at + 4, 3), 1),
  }
}

const parserTEMP1 = (bytes: number[]) => parseEnvironment(bytes, 2)
const parserTEMP2 = (bytes: number[]) => parseEnvironment(bytes, 9)
const parserGas = (bytes: number[]) => accDiv(bigEndian(bytes, 16, 3), 10000)

const savePressRecord = ({ pressure, temperatrue, humidity }: Environment) =>
  [pressure, temperatrue, humidity].join(',')

function calcGas(co2: number): string | number {
  const { gasFactorP1, gasFactorP2, gasBase } = gasCalibration
  if (co2 <= Number(gasBase)) return co2
  if (Number.isNaN(Number(gasFactorP1) + Number(gasFactorP2))) return 0
  return accFixed(accAdd(accMul(gasFactorP1, co2), gasFactorP2), 2)
}

export function decodeGasEnv(bytes: number[], deviceStandard: DeviceStandard | null): GasEnvRecord {
  adopt(gasCalibration, deviceStandard)
  const [env1, env2] = [parserTEMP1(bytes), parserTEMP2(bytes)]
  const mean = (field: keyof Environment, places: number) =>
    accFixed(accDiv(accAdd(env1[field], env2[field]), 2), places)
  const co2 = parserGas(bytes)
  return {
    decode: 'gasenv',
    num: bigEndian(bytes, 0),
    env1,
    env2,
    pressRecords: [env1, env2].map(savePressRecord),
    temperatrue: mean('temperatrue', 2),
    humidity: mean('humidity', 2),
    pressure: mean('pressure', 1),
    co2,
    co2vol: calcGas(co2),
  }
}
