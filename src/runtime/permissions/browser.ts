import type { PermissionState, Source, Sources } from './sources'

async function query(name: PermissionName): Promise<PermissionState | undefined> {
  try {
    return (await navigator.permissions.query({ name })).state
  } catch {
    return undefined
  }
}

/** After a no: only the browser knows whether it may be asked again; without its word the no counts as final. */
async function refusal(name: PermissionName): Promise<PermissionState> {
  return (await query(name)) ?? 'denied'
}

function capture(name: 'camera' | 'microphone', constraints: MediaStreamConstraints): Source {
  return {
    // Without a secure address a browser has no camera and no microphone.
    read: async () => (navigator.mediaDevices ? query(name) : 'unsupported'),
    async ask() {
      try {
        const stream = await navigator.mediaDevices.getUserMedia(constraints)
        for (const track of stream.getTracks()) track.stop()
        return 'granted'
      } catch (error) {
        const reason = error instanceof Error ? error.name : ''
        if (reason === 'NotAllowedError') return refusal(name)
        // Allowed, but another app holds the device just now.
        return reason === 'NotReadableError' ? 'granted' : 'unsupported'
      }
    },
  }
}

/** A position of any age answers the question; waiting for a fix is somebody else's business. */
const ANY_POSITION: PositionOptions = { maximumAge: Infinity, timeout: 1000 }

const location: Source = {
  read: async () => (navigator.geolocation ? query('geolocation') : 'unsupported'),
  ask: () =>
    new Promise((resolve) => {
      navigator.geolocation.getCurrentPosition(
        () => resolve('granted'),
        // Any other failure comes after a yes.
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
  // The browser's own list of devices is the question.
  bluetooth: always(typeof navigator !== 'undefined' && 'bluetooth' in navigator ? 'prompt' : 'unsupported'),
  // Choosers, the app's own folders and the dialler are open to every app.
  files: free,
  album: free,
  phone: free,
  contacts: missing,
  calendar: missing,
  sensors: missing,
}
