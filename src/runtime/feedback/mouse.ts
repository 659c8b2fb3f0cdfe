/** Translates mouse events into touch events, the only ones that Vant's picture viewer understands. */
export function touchByMouse(down: PointerEvent): void {
  const { target, pointerType, button } = down
  // A finger already causes touch events of its own, so translating it too would report each
  // gesture twice.
  if (pointerType !== 'mouse' || button !== 0) return
  if (!(target instanceof Element) || !target.closest('.van-swipe')) return
  const touch = (type: string, { clientX, clientY }: PointerEvent, isDown = true) => {
    const event = new Event(type, { bubbles: true, cancelable: true })
    // Goes to the element first pressed, wherever the mouse is by now, as real touches do.
    target.dispatchEvent(Object.assign(event, { touches: isDown ? [{ clientX, clientY }] : [] }))
  }
  // One signal removes all three listeners, so moves after the release no longer drag the picture.
  const listening = new AbortController()
  const { signal } = listening
  const end = (event: PointerEvent) => {
    listening.abort()
    touch('touchend', event, false)
  }
  touch('touchstart', down)
  addEventListener('pointermove', (event) => touch('touchmove', event), { signal })
  addEventListener('pointerup', end, { signal })
  addEventListener('pointercancel', end, { signal })
}
