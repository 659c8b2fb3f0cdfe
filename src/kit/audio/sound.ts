import { format } from '@/lib/time'
import { toNumber } from '@/lib/utils'
import type { PlayerError } from '@/runtime/media'

export const LOADING = '加载中'

const UNKNOWN_ERROR = -1
export const NO_FILE = 10003
const ERRORS: Record<number, string> = {
  10001: '系统错误',
  10002: '网络错误',
  [NO_FILE]: '文件错误',
  10004: '格式错误',
  [UNKNOWN_ERROR]: '加载失败',
}

export function errorOf(code = UNKNOWN_ERROR): PlayerError {
  const errCode = code in ERRORS ? code : UNKNOWN_ERROR
  return { errCode, errMsg: ERRORS[errCode] }
}

export const RATES = [0.5, 0.8, 1, 1.25, 1.5, 2]

export function nextRate(rate: number): number {
  const position = RATES.indexOf(rate)
  return position < 0 ? 1 : RATES[(position + 1) % RATES.length]
}

/** An address without the stamp that only tells one upload from the next. */
export const withoutVersion = (address: string) => address.split('?v=')[0]

/** Seconds, or 0 for what is none. */
export const secondsOf = (value: unknown) => Math.max(0, toNumber(value) || 0)

/** "62:05": minutes have no end. */
export const clockText = (seconds: number) => format(Math.trunc(seconds), 'mm:ss')
