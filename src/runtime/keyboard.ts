/** Lets Enter and Space press an element with `role="button"`, as they press a real button. It needs a `tabindex`. */
export function pressByKey(event: KeyboardEvent): void {
  const { target, key } = event
  if (event.defaultPrevented || (key !== 'Enter' && key !== ' ')) return
  if (!(target instanceof HTMLElement) || !target.matches('[role="button"]:not(button)')) return
  event.preventDefault()
  if (!event.repeat) target.click()
}
