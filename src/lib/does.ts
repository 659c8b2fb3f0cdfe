import { clock, type Timer } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { run } from './gates'
import { toNumber, toText } from './utils'

const WAIT = 2000

/**
 * Limits how often a component loads something. Returns true if it did so less than `wait` ago; the handler then runs
 * once, `wait` after the last such call. The times are stored in two fields of the component.
 */
export function does(
  this: unknown,
  handler: () => unknown,
  wait = WAIT,
  notice = '',
  stampField = 'gettime',
  timerField = 'doesTimer',
): boolean {
  if (typeof this !== 'object' || this === null) return false
  const passed = clock.now() - toNumber(Reflect.get(this, stampField) ?? NaN)
  // If the phone's clock was set back, don't wait for hours.
  if (!(passed >= 0 && passed < toNumber(wait))) {
    Reflect.set(this, stampField, clock.now())
    return false
  }
  const timer: Timer | undefined = Reflect.get(this, timerField)
  clock.clearTimeout(timer)
  Reflect.set(
    this,
    timerField,
    clock.setTimeout(() => run(handler), toNumber(wait)),
  )
  if (toText(notice)) feedback.toast({ title: toText(notice) })
  return true
}
