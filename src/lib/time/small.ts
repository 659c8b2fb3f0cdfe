import { clock, type Timer } from '@/runtime/clock'
import { empty, toNumber, toText } from '../utils'

/** Pads a value to at least two digits. */
export function addZero(value: unknown): string {
  const text = toText(value)
  const number = toNumber(value)
  if (number === 0) return '00'
  return number > 0 && number < 10 && !text.startsWith('0') ? `0${text}` : text
}

/** Removes one leading zero. */
export function removeZero<T>(value: T): T | string | number {
  if (toNumber(value) === 0) return 0
  const text = toText(value)
  return text.startsWith('0') ? text.slice(1) : value
}

/** Runs the handler after a delay. */
export function timeout(handler: (() => void) | null | undefined, delay = 100): Timer | undefined {
  if (typeof handler !== 'function' || empty(delay)) return undefined
  return clock.setTimeout(handler, toNumber(delay))
}

export function sleep(delay: number): Promise<void> {
  return new Promise((resolve) => clock.setTimeout(resolve, toNumber(delay)))
}

/** The current time in milliseconds, followed by three random digits. */
export function uniqueId(): string {
  return clock.now() + String(Math.floor(Math.random() * 1000)).padStart(3, '0')
}
