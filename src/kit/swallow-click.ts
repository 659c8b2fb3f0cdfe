import { clock } from '@/runtime/clock'

/** Called as a drag ends: ignores the click that follows, which would choose what lies under the finger or mouse. */
export function swallowClick(): void {
  const swallow = (event: Event) => event.stopPropagation()
  addEventListener('click', swallow, true)
  clock.setTimeout(() => removeEventListener('click', swallow, true), 0)
}
