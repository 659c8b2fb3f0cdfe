/** Grades the fourteen values of a urine test. */

import { accDiv, accMul } from '@/lib/decimal'
import { isRecord } from '@/lib/utils'
import { defined } from '../frames'
import { ACR_TIPS, URINE_ITEMS, URINE_KEYS, type UrineKey } from './urine-items'

export interface UrineRule {
  name: string
  values: string[]
}

export interface Grade {
  label?: string
  desp?: string
  tips?: string[]
}

/** A graded value; empty if it can't be read. */
export interface LevelRecord extends Grade {
  /** The position of the value in the item's list. */
  value?: number
  /** The value as text; empty if the position isn't valid. */
  result?: string
  name?: string
}

/** The ratio of albumin to creatinine, in mg/g. */
export interface AcrRecord extends Required<Grade> {
  name: '白蛋白/肌酐比值'
  result: number
}

export type UrineResult = { [Key in UrineKey]?: LevelRecord } & { acr?: AcrRecord }

const isItem = (key: string | null): key is UrineKey => URINE_KEYS.some((known) => known === key)

/** Converts decimal text to a number; NaN for anything else. "+1" is valid, "+-" and "<10" aren't. */
function numberOf(value: unknown): number {
  if (typeof value === 'number') return value
  return typeof value === 'string' && /^[+-]?(\d+\.?\d*|\.\d+)$/.test(value) ? Number(value) : NaN
}

function ruleOf(key: UrineKey): UrineRule {
  const { name, levels } = URINE_ITEMS[key]
  return { name, values: levels.map(([text]) => text) }
}

/** The rules of an item or, without a key, of all fourteen. */
export function getUrineRules(key?: ''): Record<string, UrineRule>
export function getUrineRules(key: string): Partial<UrineRule>
export function getUrineRules(key = ''): Record<string, UrineRule> | Partial<UrineRule> {
  if (!key) return Object.fromEntries(URINE_KEYS.map((item) => [item, ruleOf(item)]))
  return isItem(key) ? ruleOf(key) : {}
}

function generalLabel(result: string): string | undefined {
  if (result === 'Neg') return '阴性'
  if (result === '+-') return '微量'
  return /^\+[1-4]?$/.test(result) ? '↑阳性' : undefined
}

export function getUrineResultDesp(key = 'leu', result: string | null = ''): Grade {
  if (!result) return {}
  const item = isItem(key) ? URINE_ITEMS[key] : undefined
  const [, desp, label = generalLabel(result)] = item?.levels.find(([text]) => text === result) ?? []
  return defined({ label, desp, tips: item?.tips?.slice() })
}

function levelAt(key: UrineKey, value: number): LevelRecord {
  if (!(value >= 0)) return {}
  const { name, values } = ruleOf(key)
  const result = values[value] ?? ''
  return { value, result, name, ...getUrineResultDesp(key, result) }
}

/** Grades a value. `val` is the value itself or, if that isn't found, its position. */
export function getUrineResult(key: string | null = 'leu', val: unknown = 0): LevelRecord {
  if (!isItem(key)) return {}
  const found = ruleOf(key).values.findIndex((level) => level === val || numberOf(level) === numberOf(val))
  return levelAt(key, found >= 0 ? found : numberOf(val))
}

function ratioOf({ ma, cr }: UrineResult): AcrRecord | undefined {
  const creatinine = numberOf(cr?.result)
  if (!ma?.result || Number.isNaN(creatinine)) return undefined
  const albumin = ma.result === '<10' ? 10 : Number(ma.result)
  const result = Math.round(accDiv(albumin * 884, accMul(creatinine, 100)))
  const damage = result < 300 ? '早期肾损伤(糖肾/高血压肾损害高发)' : '显性肾病，肾小球明显受损'
  const grade = result < 30 ? { label: '正常', desp: '无肾微量损伤' } : { label: '↑偏高', desp: damage }
  return { name: '白蛋白/肌酐比值', result, ...grade, tips: [...ACR_TIPS] }
}

function gradeAll<Entry>(entries: Entry[], grade: (key: UrineKey, entry: Entry) => LevelRecord): UrineResult {
  if (entries.length < URINE_KEYS.length) return {}
  const result: UrineResult = {}
  URINE_KEYS.forEach((key, at) => (result[key] = grade(key, entries[at])))
  return defined({ ...result, acr: ratioOf(result) })
}

/** Grades the values of a message, which are given as positions. */
export const urineFromPositions = (positions: number[]): UrineResult => gradeAll(positions, levelAt)

/** In a list, a text such as "01" is a position. */
function gradeListed(key: UrineKey, entry: unknown): LevelRecord {
  const isByte = typeof entry === 'string' && /^0[0-9a-f]$/i.test(entry)
  return isByte ? levelAt(key, parseInt(entry, 16)) : getUrineResult(key, entry ?? null)
}

/** In an object, `value` is a position. */
function gradeStored(key: UrineKey, entry: unknown): LevelRecord {
  if (!isRecord(entry)) return getUrineResult(key, entry)
  const position = numberOf(entry.value)
  return Number.isNaN(position) ? getUrineResult(key, entry.value ?? entry.result) : levelAt(key, position)
}

/**
 * Grades fourteen values, given as a list or an object such as an earlier result. An incomplete object is only copied.
 */
export function parseUrineResult(buffer: unknown): UrineResult {
  if (Array.isArray(buffer)) return gradeAll(buffer, gradeListed)
  if (!isRecord(buffer)) return {}
  const entries = URINE_KEYS.map((key) => buffer[key])
  const isUsable = (entry: unknown) => (isRecord(entry) ? (entry.value ?? entry.result) : entry) != null
  return entries.every(isUsable) ? gradeAll(entries, gradeStored) : { ...buffer }
}
