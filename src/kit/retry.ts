import { onBeforeUnmount, watch } from 'vue'
import { events } from '@/runtime/events'
import { state } from '@/store'

/**
 * Calls `retry` whenever a failed load may work again: the network has returned, or the member has signed in again after
 * the session had expired. Call it while the component is being created.
 */
export function whenLoadable(retry: () => void): void {
  watch(
    () => state.vuex_device.netStatus,
    (status) => status === 2 && retry(),
  )
  onBeforeUnmount(events.on('user-login', () => retry()))
}
