import { onUnmounted, ref, type Ref } from 'vue'

/** The height of the on-screen keyboard in px; 0 if the browser makes the window smaller instead. */
export function useKeyboardHeight(): Ref<number> {
  const height = ref(0)
  const viewport = window.visualViewport
  const measure = () => {
    // Zooming in also reduces the visible area.
    if (!viewport || viewport.scale !== 1) return
    height.value = Math.max(0, Math.round(window.innerHeight - viewport.height))
    // The space below the input bar makes room for the keyboard, so undo the browser's scrolling.
    if (height.value) window.scrollTo(0, 0)
  }
  viewport?.addEventListener('resize', measure)
  onUnmounted(() => viewport?.removeEventListener('resize', measure))
  return height
}
