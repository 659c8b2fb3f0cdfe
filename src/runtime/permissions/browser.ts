import type { PermissionState, Source, Sources } from './sources'

async function query(name: PermissionName): Promise<PermissionState | undefined> {
  try {
    return (await navigator.permissions.query({ name })).state
  } catch {
    return undefined
  }
}

/** The state after a refusal. If the browser doesn't say whether it can be asked again, the refusal counts as final. */
async function refusal(name: PermissionName): Promise<PermissionState> {
  return (await query(name)) ?? 'denied'
}

function capture(name: 'camera' | 'microphone', constraints: MediaStreamConstraints): Source {
  return {
    // Without HTTPS, browsers offer no camera and no microphone.
    read: async () => (navigator.mediaDevices ? query(name) : 'unsupported'),
    async ask() {
      try {
        const stream = await navigator.mediaDevices.getUserMedia(constraints)
        for (const track of stream.getTracks()) track.stop()
        return 'granted'
      } catch (error) {
        const reason = error instanceof Error ? error.name : ''
        if (reason === 'NotAllowedError') return refusal(name)
        // The permission was granted, but another app is using the device.
        return reason === 'NotReadableError' ? 'granted' : 'unsupported'
      }
    },
  }
}

/** To ask for the permission, a position of any age will do, so don't wait for a new one. */
const ANY_POSITION: PositionOptions = { maximumAge: Infinity, timeout: 1000 }

const location: Source = {
  read: async () => (navigator.geolocation ? query('geolocation') : 'unsupported'),
  ask: () =>
    new Promise((resolve) => {
      navigator.geolocation.getCurrentPosition(
        () => resolve('granted'),
        // Any other error means that the permission was granted.
        ({ code }) => resolve(code === 1 ? refusal('geolocation') : 'granted'),
        ANY_POSITION,
      )
    }),
}

function notificationState(): PermissionState {
  if (typeof Notification === 'undefined') return 'unsupported'
  return Notification.permission === 'default' ? 'prompt' : Notification.permission
}

const notifications: Source = {
  read: async () => notificationState(),
  async ask() {
    await Notification.requestPermission()
    return notificationState()
  },
}

function always(state: PermissionState): Source {
  return { read: async () => state, ask: async () => state }
}

const free = always('granted')
const missing = always('unsupported')

export const browserSources: Sources = {
  camera: capture('camera', { video: true }),
  microphone: capture('microphone', { audio: true }),
  location,
  notifications,
  // In a browser, choosing a device also grants the permission.
  bluetooth: always(typeof navigator !== 'undefined' && 'bluetooth' in navigator ? 'prompt' : 'unsupported'),
  // Choosing files, the app's own folders and phone calls need no permission.
  files: free,
  album: free,
  phone: free,
  contacts: missing,
  calendar: missing,
  sensors: missing,
}
