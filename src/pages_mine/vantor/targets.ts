/** The heart-rate zone and duration that a test aims at, stored once for the whole phone. */
import { defined } from '@/bluetooth/frames'
import { isRecord } from '@/lib/utils'
import { storage } from '@/runtime/storage'
import type { EvaluateRecord, Loose } from '@/store'

export type Targets = Pick<EvaluateRecord, 'targetHeartRateLow' | 'targetHeartRateHigh' | 'targetDuration'>
export type TargetForm = { [Field in keyof Targets]?: Loose }

const STORAGE_KEY = 'vuex_targetList'
const [LOWEST, HIGHEST] = [30, 220]
const TOO_LOW = '最低心率不可低于30!'
const TOO_HIGH = '最高心率不可超出220!'

/** Converts a field to a number; NaN if it is empty, so that comparisons are false. */
const numberOf = (entry: unknown) => parseFloat(String(entry))

export function toTargets(form: { [Field in keyof Targets]?: unknown }): Targets {
  const whole = (entry: unknown) => (isNaN(numberOf(entry)) ? undefined : Math.trunc(numberOf(entry)))
  return defined({
    targetHeartRateLow: whole(form.targetHeartRateLow),
    targetHeartRateHigh: whole(form.targetHeartRateHigh),
    targetDuration: whole(form.targetDuration),
  })
}

export function loadTargets(): Targets {
  const stored = storage.get(STORAGE_KEY)
  return isRecord(stored) ? toTargets(stored) : {}
}

export function saveTargets(targets: Targets): void {
  storage.set(STORAGE_KEY, targets)
}

/** Why the values can't be confirmed; '' if they can. */
export function formProblem(form: TargetForm): string {
  const [low, high] = [form.targetHeartRateLow, form.targetHeartRateHigh].map(numberOf)
  if (low < LOWEST) return TOO_LOW
  if (high > HIGHEST) return TOO_HIGH
  return Math.trunc(high) < Math.trunc(low) ? '最低心率不可高于最高心率!' : ''
}

/** Why a test can't be started with these targets; '' if it can. */
export function startProblem(targets: Targets): string {
  const { targetHeartRateLow: low = NaN, targetHeartRateHigh: high = NaN, targetDuration = 0 } = targets
  if (low >= high) return '最低心率不得高于最高心率'
  if (high > HIGHEST) return TOO_HIGH
  if (!high) return '未设置最高心率'
  if (low < LOWEST) return TOO_LOW
  if (!low) return '未设置最低心率'
  return targetDuration > 0 ? '' : '未设置达标时长'
}
