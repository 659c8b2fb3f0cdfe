import { events } from '@/runtime/events'
import { late } from '@/runtime/late'
import { $uStore, state } from '@/store'
import { appService } from './app'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'request-permission-listen': [answers: PermissionAnswers]
  }
}

/** The result for each Android permission: "grant", "denied" and so on. */
export type PermissionAnswers = Record<string, string>

interface PermissionReasons {
  registerPermissionListenerable: boolean
  /** From now on, explains what a permission is for while Android asks, and how to grant it after a refusal. */
  registerPermissionListener(
    options?: object,
    onComplete?: ((answers: PermissionAnswers) => void) | null,
    onRequest?: ((names: string[]) => void) | null,
    onConfirm?: ((names: string[]) => void) | null,
  ): void
  unregisterPermissionListener(): void
  /** Once per member, warns that new messages go unnoticed without notifications. */
  _remindOfNotices(): Promise<void>
}

declare module './app' {
  interface App extends PermissionReasons {}
}

const { showReasons, explainRefusal, remindOfNotices } = late(() => import('./permission-reasons'))

let stop = () => {}

export default appService<Omit<PermissionReasons, 'registerPermissionListenerable'>>({
  data: () => ({ registerPermissionListenerable: false }),

  methods: {
    registerPermissionListener(_options, onComplete, onRequest, onConfirm) {
      if (this.registerPermissionListenerable) return
      this.registerPermissionListenerable = true
      const ends = [
        events.on('permission-request', (names: string[]) => {
          void showReasons(names)
          onRequest?.(names)
        }),
        events.on('permission-confirm', (names: string[]) => onConfirm?.(names)),
        events.on('permission-complete', (answers: PermissionAnswers) => {
          $uStore('vuex_device.permission', { ...state.vuex_device.permission, ...answers })
          onComplete?.(answers)
          void explainRefusal(answers)
          events.emit('request-permission-listen', answers)
        }),
      ]
      stop = () => ends.forEach((end) => end())
    },

    unregisterPermissionListener() {
      if (!this.registerPermissionListenerable) return
      stop()
      this.registerPermissionListenerable = false
    },

    _remindOfNotices: () => remindOfNotices(),
  },
})
