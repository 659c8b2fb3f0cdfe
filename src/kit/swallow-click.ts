import { clock } from '@/runtime/clock'

/** Call it at the end of a drag. It ignores the click that follows, which would hit whatever is below the finger. */
export function swallowClick(): void {
  const swallow = (event: Event) => event.stopPropagation()
  addEventListener('click', swallow, true)
  clock.setTimeout(() => removeEventListener('click', swallow, true), 0)
}
