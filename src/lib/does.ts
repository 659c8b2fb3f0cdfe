import { clock, type Timer } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { run } from './gates'
import { toNumber, toText } from './utils'

const WAIT = 2000

/**
 * Called on a component before it loads something: true when it did so less than the wait ago. The handler then
 * runs once, a wait after the last such call. The component keeps the gate's two fields.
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
  // A phone whose clock was set back would otherwise wait for hours.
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
