import { onUnmounted, ref, type Ref } from 'vue'

/** How many px of the window the on-screen keyboard covers; 0 where the window shrinks for it instead. */
export function useKeyboardHeight(): Ref<number> {
  const height = ref(0)
  const viewport = window.visualViewport
  const measure = () => {
    // A pinch zoom shrinks the visible part too.
    if (!viewport || viewport.scale !== 1) return
    height.value = Math.max(0, Math.round(window.innerHeight - viewport.height))
    // The space under the input bar makes room, so the browser needn't push the page up.
    if (height.value) window.scrollTo(0, 0)
  }
  viewport?.addEventListener('resize', measure)
  onUnmounted(() => viewport?.removeEventListener('resize', measure))
  return height
}
