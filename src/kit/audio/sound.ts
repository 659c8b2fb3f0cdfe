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

/** Removes the version stamp from an address, which doesn't change the sound. */
export const withoutVersion = (address: string) => address.split('?v=')[0]

/** Converts a value to seconds; 0 if it isn't a number. */
export const secondsOf = (value: unknown) => Math.max(0, toNumber(value) || 0)

/** Formats a time in minutes and seconds, even for more than an hour, such as "62:05". */
export const clockText = (seconds: number) => format(Math.trunc(seconds), 'mm:ss')
