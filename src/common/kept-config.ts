/** Settings that screens store for the member, on the service and so on every device. */
import { api } from '@/lib/api/start-up'
import { succeeded } from '@/lib/http'
import { isRecord, parse, stringify } from '@/lib/utils'
import { $uStore, state, type Open } from '@/store'

const NOTHING: Open = {}

/** A part of the settings as an object. Each level may arrive as JSON text. */
function recordOf(value: unknown): Open {
  const decoded = parse<unknown>(value, {})
  return isRecord(decoded) ? decoded : {}
}

const withOwn = (settings: Open, own: Open): Open => ({
  ...settings,
  config: { ...recordOf(settings.config), ...own },
})

/** A setting that a screen stores for the member, such as the workbench's layout. */
export function keptConfig(name: string): unknown {
  return recordOf(recordOf(state.vuex_user.config).config)[name]
}

/** Changes one setting in the store only, and leaves those of other screens as they are. */
export function keepConfig(name: string, value: unknown): void {
  $uStore('vuex_user.config', withOwn(recordOf(state.vuex_user.config), { [name]: value }))
}

/** Changes a setting, and sends it to the service as soon as there is a network. */
export function saveConfig(name: string, value: unknown): void {
  keepConfig(name, value)
  $uStore('vuex_user.configdue', { ...dueConfig(), [name]: value })
  void sendConfig()
}

/** The settings that still have to be sent to the service. Every change makes a new object. */
export const dueConfig = (): Open => state.vuex_user.configdue ?? NOTHING

const isDue = (due: Open) => Object.keys(due).length > 0

/** The settings from the service, updated with those that still have to be sent. */
export const withDue = (settings: Open, due: Open): Open => (isDue(due) ? withOwn(settings, due) : settings)

/**
 * Stores the settings from the service, unless some were sent since the request went out: then the reply may be
 * outdated. `dueBefore` is `dueConfig()` at the time of the request.
 */
export function takeConfig(settings: Open, dueBefore: Open): void {
  const due = dueConfig()
  if (!isDue(due) && due !== dueBefore) return
  $uStore('vuex_user.config', withDue(settings, due))
}

let sending = false

/** Sends the unsent settings, one request at a time, so that an older one can't arrive last. */
export async function sendConfig(): Promise<void> {
  if (sending) return
  sending = true
  try {
    for (let due = dueConfig(); isDue(due); due = dueConfig()) {
      const { config, userInfo } = state.vuex_user
      const mid = userInfo?.uniquecode
      const reply = mid ? await api.chatConfig({ mid, data: stringify(config) }) : {}
      // It is tried again when the list of conversations is next loaded.
      if (!succeeded(reply)) break
      // A setting that was changed during the request still has to be sent.
      if (due === dueConfig()) $uStore('vuex_user.configdue', {})
    }
  } finally {
    sending = false
  }
}
