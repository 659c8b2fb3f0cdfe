/** The data of each report code. Two-byte values come low byte first. */

import { littleEndian, toHex } from '../frames'
import { urineFromPositions, type UrineResult } from './urine'

/** A decoded report. It only contains the fields for its code and unit. */
export interface Report extends UrineResult {
  cmdstr?: string
  /** The kind of test, strip or card. */
  flag?: string
  error?: string
  /** In percent. */
  battery?: number
  /** In mmHg. */
  systolic?: number
  diastolic?: number
  pulse?: number
  /** 1 for an irregular heartbeat. */
  heartanomaly?: number
  /** The result of a test strip (in mmol/L; uric acid in µmol/L), or the current pressure of the cuff. */
  val?: number
  /** The code of the test strip, or the cause of an error. */
  code?: number
  /** In °C, with one decimal. */
  temperature?: string
  /** The remaining seconds of a urine test. */
  countdown?: number
  /** The remaining seconds of a strip test. */
  time?: number
  softver?: string
  hardver?: number
  /** 1 if the urine unit is calibrated. */
  picketage?: number
  /** The code printed on the strips' package. */
  password?: number
  port?: string
}

/** Reads a report's data. Returns false if they aren't valid for its code. */
type Reader = (data: number[]) => Report | false
type Names = Record<number, string | undefined>

const [URINE, PRESSURE, STRIP] = [0x03, 0x0f, 0x19]

const STRIP_TESTS: Record<number, { name: string; convert(raw: number): number } | undefined> = {
  0x10: { name: '血糖', convert: (raw) => Math.round((raw * 10000) / 18016) / 10 },
  0x40: { name: '尿酸', convert: (raw) => Math.round((raw * 60) / 100) },
  0x50: { name: '血酮', convert: (raw) => Math.round((raw * 10) / 104) / 10 },
}
const RUNNING_TESTS: Names = { 0x10: '血糖中', 0x40: '尿酸中', 0x50: '血酮中' }
const STRIPS: Names = { 0x10: '血糖试纸', 0x40: '尿酸试纸', 0x50: '血酮试纸' }
const PORTS: Names = { 1: '血糖试纸口', 2: '尿酸血酮试纸口' }
const CARDS: Names = {
  1: '尿酸参数卡',
  2: '血酮参数卡',
  3: '血糖参数卡',
  4: '糖化血红蛋白参数卡',
  0x10: 'QC功能卡',
}
const WRONG_STRIP = '错误试纸'
const INVALID_STRIP = '无效试纸'
const STRIP_ERRORS: Names = {
  0x02: '设备异常',
  0x03: 'EEPROM读错误',
  0x04: 'EEPROM写错误',
  0x17: WRONG_STRIP,
  0x18: INVALID_STRIP,
  0x2d: '测试过程中断',
  0x36: '温度越限',
  0x3e: '参数错误',
  0x4d: '通讯错误',
}

const leadingWord = (data: number[]) => (data.length >= 2 ? littleEndian(data, 0) : undefined)

const pressureResult: Reader = (data) => {
  if (data.length !== 5) return false
  if (data[0] === 0x04) return { flag: '血压', error: '测量血压错误' }
  const [diastolic, pulse, heartanomaly] = data.slice(2)
  return { flag: '血压', systolic: littleEndian(data, 0), diastolic, pulse, heartanomaly }
}

const stripResult: Reader = (data) => {
  const test = STRIP_TESTS[data[7]]
  if (data.length !== 8 || !test) return false
  return {
    flag: test.name,
    code: littleEndian(data, 0),
    val: test.convert(littleEndian(data, 2)),
    temperature: (littleEndian(data, 4) / 10).toFixed(1),
  }
}

const stripInserted: Reader = (data) => {
  const password = leadingWord(data)
  const [, , detail, kind] = data
  if (kind === 0x01) {
    const isLipidCard = detail >= 0x05 && detail <= 0x0a
    return { cmdstr: '参数卡插入', password, flag: isLipidCard ? '血脂参数卡' : CARDS[detail] }
  }
  if (detail === 0x01) return { password, flag: STRIPS[kind], error: INVALID_STRIP }
  return { password, flag: STRIPS[kind], error: kind === 0 ? WRONG_STRIP : undefined }
}

const stripRemoved: Reader = ([kind, port]) => ({
  flag: kind === 0x01 ? 'CC卡' : STRIPS[kind],
  error: kind === 0 ? WRONG_STRIP : undefined,
  port: PORTS[port],
})

const urinePoweredOn: Reader = (data) => ({
  cmdstr: '尿液开机',
  softver: data.length >= 2 ? toHex(data.slice(0, 2)).replace(/(.)(.)/, '$1.$2.') : undefined,
  hardver: data[2],
  picketage: data[3],
})

/** For each code, the report's name and a reader for each unit; `other` is for all remaining units. */
const REPORTS: Record<number, { cmdstr?: string; other?: Reader; [unit: number]: Reader | undefined }> = {
  0x05: { [URINE]: () => ({ cmdstr: '尿液进行检测' }) },
  0x0a: { [URINE]: () => ({ cmdstr: '尿液自检完成' }) },
  0x0c: {
    [URINE]: ([cause]) => ({
      cmdstr: '尿液检测错误',
      error: cause === 0x04 ? '未发现尿液试纸条' : undefined,
    }),
  },
  0x20: { other: (data) => (data.length === 11 ? { flag: '电量', battery: data[0] } : {}) },
  0x81: { [URINE]: urinePoweredOn, other: ([kind]) => ({ cmdstr: ['开机指令', '唤醒指令'][kind] }) },
  0x82: { cmdstr: '休眠指令', [URINE]: () => ({ cmdstr: '尿液关机' }) },
  0x83: { cmdstr: '试纸插入', [STRIP]: stripInserted },
  0x86: { cmdstr: '试纸吸血', [STRIP]: (data) => ({ flag: STRIPS[data[1]] }) },
  0x87: {
    cmdstr: '过程上报',
    [URINE]: ([countdown]) => ({ flag: '尿液读秒', countdown }),
    [PRESSURE]: (data) => data.length === 3 && { flag: '血压中', val: data[0] },
    [STRIP]: (data) => [1, 2].includes(data.length) && { time: data[0], flag: RUNNING_TESTS[data[1]] },
  },
  0x88: {
    cmdstr: '结果上报',
    [URINE]: (data) => ({ flag: '尿液结果', ...urineFromPositions(data) }),
    [PRESSURE]: pressureResult,
    [STRIP]: stripResult,
  },
  0x89: {
    cmdstr: '试纸拔出',
    [URINE]: (data) => ({ cmdstr: '尿液上次结果', ...urineFromPositions(data) }),
    [STRIP]: stripRemoved,
  },
  0x8b: {
    cmdstr: '错误模式',
    [STRIP]: (data) => ({ code: leadingWord(data), error: STRIP_ERRORS[data[2]], flag: STRIPS[data[3]] }),
  },
}

export function readReport(code: number, unit: number, data: number[]): Report | false {
  const report = REPORTS[code] ?? {}
  const fields = (report[unit] ?? report.other)?.(data) ?? {}
  return fields && { cmdstr: report.cmdstr, ...fields }
}
