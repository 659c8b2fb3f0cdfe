import { api } from '@/lib/api/start-up'
import { succeeded } from '@/lib/http'
import { isRecord, parse, stringify } from '@/lib/utils'
import { $uStore, state, type Open } from '@/store'

const NOTHING: Open = {}

/** Each level of the settings may have travelled as JSON text. */
function recordOf(value: unknown): Open {
  const decoded = parse<unknown>(value, {})
  return isRecord(decoded) ? decoded : {}
}

const withOwn = (settings: Open, own: Open): Open => ({
  ...settings,
  config: { ...recordOf(settings.config), ...own },
})

/** What a screen keeps for the member, on the server beside the chat settings: the workbench's layout, for one. */
export function keptConfig(name: string): unknown {
  return recordOf(recordOf(state.vuex_user.config).config)[name]
}

/** Leaves alone what other screens keep. */
export function keepConfig(name: string, value: unknown): void {
  $uStore('vuex_user.config', withOwn(recordOf(state.vuex_user.config), { [name]: value }))
}

/** Stores the member's choice on the server too: now, or when the network returns. */
export function saveConfig(name: string, value: unknown): void {
  keepConfig(name, value)
  $uStore('vuex_user.configdue', { ...dueConfig(), [name]: value })
  void sendConfig()
}

/** What the service hasn't taken yet. A new record whenever that changes. */
export const dueConfig = (): Open => state.vuex_user.configdue ?? NOTHING

const isDue = (due: Open) => Object.keys(due).length > 0

/** The service's copy of the settings, with what is due to it. */
export const withDue = (settings: Open, due: Open): Open => (isDue(due) ? withOwn(settings, due) : settings)

/** Takes in the service's copy, unless that may be older than what it took since `dueBefore`, when it was asked. */
export function takeConfig(settings: Open, dueBefore: Open): void {
  const due = dueConfig()
  if (!isDue(due) && due !== dueBefore) return
  $uStore('vuex_user.config', withDue(settings, due))
}

let sending = false

/** Sends what is due, one record after the other, so that an older one can't arrive last. */
export async function sendConfig(): Promise<void> {
  if (sending) return
  sending = true
  try {
    for (let due = dueConfig(); isDue(due); due = dueConfig()) {
      const { config, userInfo } = state.vuex_user
      const mid = userInfo?.uniquecode
      const reply = mid ? await api.chatConfig({ mid, data: stringify(config) }) : {}
      // The next list of conversations brings another try.
      if (!succeeded(reply)) break
      // What was chosen meanwhile is still due.
      if (due === dueConfig()) $uStore('vuex_user.configdue', {})
    }
  } finally {
    sending = false
  }
}
